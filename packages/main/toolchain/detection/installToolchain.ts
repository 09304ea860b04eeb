/** Installs the toolchain that a plugin drives, in the way that its manifest declares. Nothing is used unverified. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmod, mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isDependencyName } from '@larkspan/core/plugins/validateManifest.ts'
import { attempt, errorText, type Result } from '@larkspan/core/result.ts'
import type { ToolchainInstaller } from '@larkspan/core/types/plugin.ts'
import type { ToolchainInstallProgress } from '@larkspan/core/types/plugin-runtime.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { installDependency } from '../plugins/dependencies.ts'
import { portableToolchainName } from '../plugins/dependencyPlaces.ts'
import { downloadVerified, HttpStatusError } from '../plugins/download.ts'
import { pluginManager } from '../plugins/manager.ts'
import { discard } from '../plugins/replaceWhole.ts'
import { resolveLatestPortable } from './resolveLatestPortable.ts'

const PROGRAM_NAME = /^[a-z0-9-]+\.exe$/i

type Installer = ToolchainInstaller & { url: string; sha256: string }

/** An archive is in place when this answers; an installer program has only been started. */
export function installToolchain(pluginId: string): Promise<Result> {
  return attempt(async () => {
    const manifest = pluginManager.getManifest(pluginId)
    if (!manifest) throw new Error(say('plugins.notInstalled', { id: pluginId }))
    const { url, sha256, ...rest } = manifest.installer ?? {}
    if (!url) throw new Error(say('installer.undeclared'))
    if (!sha256) throw new Error(say('installer.noDigest'))
    const installer = { ...rest, url, sha256 }
    await (installer.unzip ? installArchive(pluginId, installer) : startInstaller(installer))
    return {}
  })
}

async function installArchive(pluginId: string, installer: Installer): Promise<void> {
  const report = (progress: Omit<ToolchainInstallProgress, 'pluginId'>) =>
    sendToPage('toolchain:installProgress', { pluginId, ...progress })
  const failed = (error: unknown) => {
    throw new Error(say('installer.archiveFailed', { reason: errorText(error) }))
  }
  if (!installer.fileName) throw new Error(say('installer.noFileName'))
  const name = portableToolchainName(installer)
  if (!isDependencyName(name)) throw new Error(say('installer.badDepName'))

  let { url, sha256, fileNamePattern: pattern } = installer
  if (pattern) {
    report({ phase: 'resolve' })
    url = url.replace(/\/?$/, '/')
    const latest = await resolveLatestPortable(url, pattern).catch(failed)
    if (!latest) throw new Error(say('installer.noMatch', { url, pattern }))
    url += latest
  }
  await installDependency(
    pluginId,
    { name, url, sha256, unzip: true },
    { onProgress: (_percent, received, total) => report({ phase: 'download', received, total }) },
  ).catch(failed)
  report({ phase: 'extract' })
}

async function startInstaller({ url, sha256, fileName = '', silentArgs, args }: Installer): Promise<void> {
  if (!PROGRAM_NAME.test(fileName)) throw new Error(say('installer.badFileName'))
  // A folder of its own: in the shared one, somebody else could swap the file between its check and its start.
  const folder = await mkdtemp(join(tmpdir(), 'toolchain-installer-'))
  const program = join(folder, fileName)
  try {
    await downloadVerified(url, sha256, program, { onProgress() {} })
  } catch (error) {
    await discard(folder)
    throw new Error(
      error instanceof HttpStatusError
        ? say('installer.programStatus', { status: error.status })
        : say('installer.programFailed', { reason: errorText(error) }),
    )
  }
  try {
    await chmod(program, 0o700)
    const child = spawn(program, silentArgs ?? args ?? [], { detached: true, stdio: 'ignore' })
    child.unref()
    await once(child, 'spawn')
  } catch (error) {
    await discard(folder)
    throw new Error(say('installer.notStarted', { reason: errorText(error) }))
  }
}

/** The folder in which releases wait beside the running version. */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { isFile, jsonOf, listNames } from '@larkspan/system/lookAround.ts'
import { runProcess } from '@larkspan/system/runProcess.ts'
import { writeStoredFile, writeStoredJson } from '@larkspan/system/writeStoredFile.ts'
import { appRoot, getUserDataPath } from '../../base/folders.ts'
import { say } from '../../base/say.ts'
import { type DownloadOptions, downloadVerified } from '../../toolchain/plugins/download.ts'
import { extractArchive } from '../../toolchain/plugins/extractArchive.ts'
import { discard } from '../../toolchain/plugins/replaceWhole.ts'
import type { Release } from './readFeed.ts'

const PREPARE_MS = 30 * 60_000
const INSTALLED = 'installed.json'
const READY = '.ready'

const updatesFolder = () => join(getUserDataPath(), 'updates')

/** Downloads, checks and unpacks a release and lets it get ready to start. When that fails, nothing of it stays. */
export async function stageRelease(
  { version, url, sha256 }: Release,
  options: DownloadOptions,
): Promise<void> {
  const folder = join(updatesFolder(), version)
  const archive = `${folder}.tgz`
  const installed = jsonOf(join(updatesFolder(), INSTALLED))
  if (isRecord(installed) && installed.failed === version) {
    // Said once, and the next attempt begins afresh.
    await discard(folder)
    writeStoredJson(join(updatesFolder(), INSTALLED), { version: installed.version })
    throw new Error(say('update.didNotStart', { version }))
  }
  if (isFile(join(folder, READY))) return
  for (const name of listNames(updatesFolder())) {
    const path = join(updatesFolder(), name)
    if (name !== INSTALLED && path !== appRoot) await discard(path)
  }
  try {
    await mkdir(updatesFolder(), { recursive: true })
    await downloadVerified(url, sha256, archive, { ...options, isUsersOwn: true })
    await extractArchive(archive, folder)
    const run = await runProcess(process.execPath, [join('scripts', 'start.mjs'), '--prepare'], {
      cwd: folder,
      signal: options.signal,
      timeoutMs: PREPARE_MS,
    })
    if (!run.ok || run.code !== 0)
      throw new Error(say('update.notReady', { error: run.ok ? run.stderr.trim().slice(-500) : run.error }))
    writeStoredFile(join(folder, READY), '')
  } catch (error) {
    await discard(folder)
    throw error
  } finally {
    await discard(archive)
  }
}

/** From the next start on, this staged version runs; should it fail to start, the one `before` it. */
export const installRelease = (version: string, before: string): void =>
  writeStoredJson(join(updatesFolder(), INSTALLED), { version, before })

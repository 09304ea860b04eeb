/** The programs that plugins depend on: put into the folder that they share, and removed with their last user. */
import { existsSync } from 'node:fs'
import { chmod, copyFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { isDependencyName } from '@larkspan/core/plugins/validateManifest.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { PluginDependency, PluginManifest } from '@larkspan/core/types/plugin.ts'
import type { InstallProgress, RetryDepsResult } from '@larkspan/core/types/plugin-runtime.ts'
import { refreshPathFromRegistry } from '@larkspan/system/searchPath.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { registerCapabilities } from './contributions.ts'
import { downloadForThisMachine, isDependencyReady, noteOrigin, placeFor } from './dependencyPlaces.ts'
import { type DownloadOptions, downloadVerified } from './download.ts'
import { extractArchive } from './extractArchive.ts'
import { dependencyPath, pluginFolder } from './folders.ts'
import { pluginManager } from './manager.ts'
import { isSystemNodeAvailable, portableNodeBin } from './placeholders.ts'
import { changeEntry } from './registry.ts'
import { discard, replaceWhole, temporarySibling } from './replaceWhole.ts'

interface DependencyOptions extends DownloadOptions {
  /** Where a file that the package carries is found, if not in the installed plugin. */
  packageFolder?: string
  /** Runs once the dependency is complete. When it throws, the old one stays. */
  beforeSwap?(): Promise<void>
}

const retries = new Map<string, { result: Promise<RetryDepsResult>; stop: AbortController }>()

/** Fetches them one after the other and tells the page how it goes. False when one failed; the others go on. */
export async function installDependencies(
  pluginId: string,
  dependencies: PluginDependency[],
  signal?: AbortSignal,
): Promise<boolean> {
  let areReady = true
  for (const dependency of dependencies) {
    const { name } = dependency
    const report = (progress: Partial<InstallProgress>) =>
      sendToPage('plugins:installProgress', { pluginId, phase: 'dependency', name, ...progress })
    try {
      const reason = name === 'node' && (await nodeDownloadSkipReason(pluginId))
      if (reason) console.log(`[Plugins] ${reason}，跳过便携 node 下载`)
      else
        await installDependency(pluginId, dependency, {
          signal,
          onProgress: (percent) => report({ percent }),
        })
      report({ percent: 100, name: reason ? say('plugins.dependency.skipped', { name, reason }) : name })
    } catch (error) {
      if (signal?.aborted) return false
      areReady = false
      console.warn(`[Plugins] 依赖 ${name} 下载失败: ${errorText(error)}`)
      report({ phase: 'error', error: errorText(error) })
    }
  }
  return areReady
}

/**
 * For an update: fetches all that the new version needs otherwise than the old one, then runs `swapPackage`, and only
 * then puts the fetched programs in place. When one cannot be had, that is thrown and nothing has changed.
 */
export function updateDependencies(
  previous: PluginManifest,
  { id: pluginId, dependencies = [] }: PluginManifest,
  packageFolder: string,
  swapPackage: () => Promise<void>,
): Promise<void> {
  const isChanged = (dependency: PluginDependency) =>
    dependency.path || !previous.dependencies?.some((old) => isDeepStrictEqual(old, dependency))
  async function fetchAll([dependency, ...rest]: PluginDependency[]): Promise<void> {
    if (!dependency) return swapPackage()
    const { name } = dependency
    if (name === 'node' && (await nodeDownloadSkipReason(pluginId))) return fetchAll(rest)
    await installDependency(pluginId, dependency, {
      packageFolder,
      onProgress: (percent) =>
        sendToPage('plugins:installProgress', { pluginId, phase: 'dependency', name, percent }),
      beforeSwap: () => fetchAll(rest),
    })
  }
  return fetchAll(dependencies.filter(isChanged))
}

export function missingDependencies({ id, dependencies = [] }: PluginManifest): PluginDependency[] {
  return dependencies.filter((dependency) => !isDependencyReady(dependency, id))
}

/** Fetches what is missing or outdated. Callers that ask meanwhile share the one attempt. */
export function retryDeps(pluginId: string): Promise<RetryDepsResult> {
  const running = retries.get(pluginId)
  if (running) return running.result
  const stop = new AbortController()
  const result = fetchMissing(pluginId, stop.signal).finally(() => retries.delete(pluginId))
  retries.set(pluginId, { result, stop })
  return result
}

/** Ends the attempts under way, of these plugins or of all, and waits until their partial files are gone. */
export async function cancelRetries(pluginIds = [...retries.keys()]): Promise<void> {
  const running = pluginIds.flatMap((id) => retries.get(id) ?? [])
  for (const { stop } of running) stop.abort()
  await Promise.allSettled(running.map(({ result }) => result))
}

async function fetchMissing(pluginId: string, signal: AbortSignal): Promise<RetryDepsResult> {
  const manifest = pluginManager.getManifest(pluginId)
  if (!manifest) return { ok: false, depsReady: false, error: say('plugins.dependency.pluginMissing') }
  if (!manifest.dependencies?.length) return { ok: true, depsReady: true }
  const depsReady = await installDependencies(pluginId, missingDependencies(manifest), signal)
  changeEntry(pluginId, { depsReady })
  // The command lines of its MCP servers may name what has only now arrived.
  if (depsReady && pluginManager.isActive(pluginId)) registerCapabilities(manifest)
  sendToPage('plugins:changed')
  if (depsReady)
    sendToPage('plugins:installProgress', { pluginId, phase: 'done', name: manifest.name, percent: 100 })
  if (depsReady) return { ok: true, depsReady }
  const names = missingDependencies(manifest)
    .map(({ name }) => name)
    .join(', ')
  return { ok: false, depsReady, error: say('plugins.dependency.failed', { names }) }
}

/** Replaces what the plugin had under the dependency's name, whole or not at all. */
export async function installDependency(
  pluginId: string,
  dependency: PluginDependency,
  { packageFolder = pluginFolder(pluginId), beforeSwap, ...options }: DependencyOptions,
): Promise<void> {
  const { name, path } = dependency
  if (!isDependencyName(name)) throw new Error(say('plugins.dependency.badName', { name }))
  const place = placeFor(dependency, pluginId)
  await replaceWhole(
    place,
    async (staged) => {
      if (path) await stageLocalFile(dependency, resolve(packageFolder, path), staged)
      else await stageDownload(dependency, staged, options)
      await beforeSwap?.()
    },
    () => noteOrigin(place, dependency, pluginId),
  )
}

async function stageLocalFile(dependency: PluginDependency, path: string, staged: string): Promise<void> {
  if (!existsSync(path)) throw new Error(say('plugins.dependency.pathMissing', { path }))
  try {
    await stageFile(dependency, path, staged)
  } catch (error) {
    if (!dependency.unzip) throw error
    throw new Error(
      say('plugins.dependency.extractFailed', { name: dependency.name, reason: errorText(error) }),
    )
  }
}

async function stageDownload(
  dependency: PluginDependency,
  staged: string,
  options: DownloadOptions,
): Promise<void> {
  const { name } = dependency
  const { url, mirrorUrl, sha256 } = downloadForThisMachine(dependency)
  if (!url) throw new Error(say('plugins.dependency.noSource', { name }))
  if (!sha256) throw new Error(say('plugins.dependency.noDigest', { name }))
  const file = temporarySibling(dependencyPath(name))
  try {
    await downloadVerified(url, sha256, file, options).catch((error) => {
      if (!mirrorUrl || options.signal?.aborted) throw error
      console.warn(`[Plugins] ${name} 从 ${url.slice(0, 60)}… 下载失败，回退下一源: ${errorText(error)}`)
      return downloadVerified(mirrorUrl, sha256, file, options)
    })
    await stageFile(dependency, file, staged, true)
  } finally {
    await discard(file)
  }
}

async function stageFile(
  { unzip }: PluginDependency,
  file: string,
  staged: string,
  isVerified = false,
): Promise<void> {
  if (unzip) return extractArchive(file, staged, isVerified)
  await copyFile(file, staged)
  await chmod(staged, 0o755)
}

async function nodeDownloadSkipReason(pluginId: string): Promise<string | undefined> {
  refreshPathFromRegistry()
  if (isSystemNodeAvailable()) return say('plugins.dependency.systemNode')
  return portableNodeBin(pluginId) && say('plugins.dependency.sharedNode')
}

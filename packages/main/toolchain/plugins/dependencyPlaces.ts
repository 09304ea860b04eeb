/**
 * Where the programs lie that plugins depend on, and whom each may serve. Plugins share one only where its digest is the
 * same, and what a plugin has brought that is off serves nobody else.
 */
import { existsSync } from 'node:fs'
import { basename, dirname, join, parse } from 'node:path'
import { isDependencyName } from '@larkspan/core/plugins/validateManifest.ts'
import type {
  DependencyDownload,
  PluginDependency,
  PluginManifest,
  ToolchainInstaller,
} from '@larkspan/core/types/plugin.ts'
import { textOf } from '@larkspan/system/lookAround.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { dependencyPath } from './folders.ts'
import { loadRegistry } from './registry.ts'
import { removePath } from './replaceWhole.ts'

/** The program itself, where a plugin's id is asked for. No plugin can have this one. */
export const OURSELVES = 'Larkspan'

/** The file or folder that serves a plugin under this name. */
export function findDependency(name: string, pluginId: string): string | undefined {
  if (!isDependencyName(name)) return undefined
  const declared = declarationsOf(pluginId).find((dependency) => dependency.name === name)
  const isThere = (path: string) => existsSync(path) && mayServe(path, pluginId, declared)
  return [ownPlace(name, pluginId), dependencyPath(name)].find(isThere)
}

/** Where to put it: under its plain name, unless another plugin has something else there. */
export function placeFor(dependency: PluginDependency, pluginId: string): string {
  const shared = dependencyPath(dependency.name)
  const isFree = !existsSync(shared) || mayServe(shared, pluginId, dependency)
  return isFree ? shared : ownPlace(dependency.name, pluginId)
}

/** To be called once it is there. */
export function noteOrigin(path: string, dependency: PluginDependency, pluginId: string): void {
  const digest = declaredDigest(dependency)
  const before = originOf(path)
  const owner = digest && before.digest === digest ? (before.owner ?? pluginId) : pluginId
  writeStoredFile(originFile(path), `${digest}\n${owner}`)
}

/** What an older version of the plugin left does not count; what has no record of its digest is taken on trust. */
export function isDependencyReady(dependency: PluginDependency, pluginId: string): boolean {
  const path = findDependency(dependency.name, pluginId)
  if (!path) return false
  const { digest } = originOf(path)
  return digest === undefined || digest === declaredDigest(dependency)
}

/** Removes what a plugin has brought, but for what another has declared too. */
export async function removeDependencies(manifest: PluginManifest): Promise<void> {
  const others = [...loadRegistry().keys()].filter((id) => id !== manifest.id)
  for (const { name } of declarationsOf(manifest.id, manifest)) {
    if (!isDependencyName(name)) continue
    const shared = dependencyPath(name)
    const { digest, owner } = originOf(shared)
    const isNeeded = others.some((id) =>
      declarationsOf(id).some(
        (other) =>
          other.name === name && (!owner || id === owner || (digest && declaredDigest(other) === digest)),
      ),
    )
    for (const path of isNeeded ? [ownPlace(name, manifest.id)] : [ownPlace(name, manifest.id), shared]) {
      await removePath(path)
      await removePath(originFile(path))
    }
    if (!isNeeded) console.log(`[Plugins] 卸载 ${manifest.id} 已清理依赖二进制: ${name}`)
  }
}

/** A toolchain that comes as an archive is unpacked among the dependencies, under this name. */
export function portableToolchainName({ depName, fileName = '' }: ToolchainInstaller): string {
  return depName || parse(fileName).name
}

export function downloadForThisMachine(dependency: PluginDependency): DependencyDownload {
  return dependency.platforms?.[`${process.platform}-${process.arch}`] ?? dependency
}

function mayServe(path: string, pluginId: string, declared: PluginDependency | undefined): boolean {
  const { digest, owner } = originOf(path)
  if (!owner || owner === pluginId) return true
  if (declared) return digest !== '' && digest === declaredDigest(declared)
  return pluginId !== OURSELVES && loadRegistry().get(owner)?.active === true
}

/** With the toolchain that the plugin can have installed. */
function declarationsOf(
  pluginId: string,
  { dependencies = [], installer }: Partial<PluginManifest> = loadRegistry().get(pluginId)?.manifest ?? {},
): PluginDependency[] {
  const toolchain = installer?.unzip && { name: portableToolchainName(installer), sha256: installer.sha256 }
  return toolchain ? [...dependencies, toolchain] : dependencies
}

/** Empty for a file that the plugin's package carries. */
const declaredDigest = (dependency: PluginDependency) =>
  downloadForThisMachine(dependency).sha256?.toLowerCase() ?? ''

/** No dependency's name has an "@". */
const ownPlace = (name: string, pluginId: string) => dependencyPath(`${name}@${pluginId}`)

const originFile = (path: string) => join(dirname(path), `.${basename(path)}.sha256`)

function originOf(path: string): { digest?: string; owner?: string } {
  const [digest, owner] = textOf(originFile(path))?.split('\n') ?? []
  return { digest, owner }
}

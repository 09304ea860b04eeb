/** The placeholders in the command lines of a plugin's backends and MCP servers, and the Node.js they may ask for. */
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { findProgram } from '@larkspan/system/findProgram.ts'
import { uniqueSubdir } from '@larkspan/system/lookAround.ts'
import { findDependency } from './dependencyPlaces.ts'
import { pluginFolder } from './folders.ts'
import { dotGetSettings } from './settings.ts'

const OLDEST_NODE = 18
const NODE_VERSION_TIMEOUT_MS = 5_000
const IS_WINDOWS = process.platform === 'win32'

/**
 * Fills `{pluginDir}`, `{node}` (which is npx), `{nodeBin}`, `{bin:<dependency>}` and `{settings.<path>}` in one
 * pass. What cannot be filled stays as written.
 */
export function resolveMcpPlaceholders(pluginId: string, text: string): string {
  return text.replace(
    /\{([\w.:-]+)\}/g,
    (placeholder, name: string) => placeholderValue(pluginId, name) ?? placeholder,
  )
}

/** How to start Node.js: the system's when it is recent enough, else the portable one that plugins share. */
export function resolveNodeBin(pluginId: string): string | undefined {
  return isSystemNodeAvailable() ? 'node' : portableNodeBin(pluginId)
}

export function portableNodeBin(pluginId: string): string | undefined {
  return inPortableNode(pluginId, IS_WINDOWS ? 'node.exe' : 'bin/node')
}

export function isSystemNodeAvailable(): boolean {
  const node = findProgram('node')
  if (!node) return false
  const { stdout } = spawnSync(node, ['--version'], {
    encoding: 'utf8',
    timeout: NODE_VERSION_TIMEOUT_MS,
    windowsHide: true,
  })
  return Number(/^\s*v?(\d+)/.exec(stdout)?.[1]) >= OLDEST_NODE
}

function placeholderValue(pluginId: string, name: string): string | undefined {
  if (name === 'pluginDir') return existing(pluginFolder(pluginId))
  if (name === 'node')
    return isSystemNodeAvailable() ? 'npx' : inPortableNode(pluginId, IS_WINDOWS ? 'npx.cmd' : 'bin/npx')
  if (name === 'nodeBin') return resolveNodeBin(pluginId)
  if (name.startsWith('bin:')) return unpackedDependency(name.slice('bin:'.length), pluginId)
  if (name.startsWith('settings.')) return dotGetSettings(pluginId, name.slice('settings.'.length))
  return undefined
}

/** Where a dependency's content lies: inside the one top folder, if its archive had one. */
export function unpackedDependency(name: string, pluginId: string): string | undefined {
  const path = findDependency(name, pluginId)
  return path ? (uniqueSubdir(path) ?? path) : undefined
}

function inPortableNode(pluginId: string, file: string): string | undefined {
  const folder = unpackedDependency('node', pluginId)
  return folder && existing(join(folder, file))
}

function existing(path: string): string | undefined {
  return existsSync(path) ? path : undefined
}

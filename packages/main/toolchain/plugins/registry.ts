/** `registry.json`: which plugins are installed and which are on. Read once; every change is one synchronous write. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import { writeStoredJson } from '@larkspan/system/writeStoredFile.ts'
import { setAside } from '../../base/damagedFiles.ts'
import { say } from '../../base/say.ts'
import { pluginsFolder } from './folders.ts'

export interface RegistryEntry {
  /** As it was read at the last installation; the copy that all readers use. */
  manifest: PluginManifest
  active: boolean
  installedAt: number
  depsReady: boolean
  /** On for this run only. */
  sessionActivated: boolean
  /** No project switches it on then: the user has done the contrary, or not been asked yet. Once declined, it is not offered for projects either. */
  refusal?: 'switchedOff' | 'declined'
  /** What the user has set for its MCP servers, by their id: kept while the plugin is off and they are not in the settings. */
  mcpChoices?: Record<string, { enabled?: unknown; toolRules?: unknown }>
  /** Only for a plugin that came with the program: the digest of the copy it was installed from. */
  shippedDigest?: string
}

interface Registry {
  path: string
  entries: Map<string, RegistryEntry>
  /** The file is unreadable and could not be set aside, so it must not be overwritten. */
  isLocked: boolean
}

let cache: Registry | undefined

/** The installed plugins by id, in the order of their first installation. */
export const loadRegistry = (): ReadonlyMap<string, RegistryEntry> => registry().entries

/** True until something is installed for the first time, and again after a damaged registry was set aside. */
export const isRegistryNew = (): boolean => !existsSync(registry().path)

/** Stores an entry, or removes it. Throws when the file cannot be written; nothing has changed then. */
export function saveEntry(id: string, entry: RegistryEntry | undefined): void {
  assertRegistryWritable()
  const entries = new Map(loadRegistry())
  if (entry) entries.set(id, entry)
  else entries.delete(id)
  writeStoredJson(registry().path, Object.fromEntries(entries))
  registry().entries = entries
}

/** Changes some fields of an entry, if the plugin is still installed. */
export function changeEntry(id: string, fields: Partial<RegistryEntry>): void {
  const entry = loadRegistry().get(id)
  if (entry) saveEntry(id, { ...entry, ...fields })
}

export function assertRegistryWritable(): void {
  if (registry().isLocked) throw new Error(say('plugins.registryLocked'))
}

function registry(): Registry {
  const path = join(pluginsFolder(), 'registry.json')
  if (cache?.path !== path) cache = readRegistry(path)
  return cache
}

function readRegistry(path: string): Registry {
  try {
    const entries = existsSync(path) ? parseEntries(readFileSync(path, 'utf8')) : new Map()
    return { path, entries, isLocked: false }
  } catch (error) {
    return { path, entries: new Map(), isLocked: !setAside(path, 'plugins', error) }
  }
}

function parseEntries(text: string): Map<string, RegistryEntry> {
  const stored: unknown = JSON.parse(text) ?? {}
  const isEntry = (entry: unknown) => isRecord(entry) && isRecord(entry.manifest)
  if (!isRecord(stored) || !Object.values(stored).every(isEntry)) throw new Error('not a map of plugins')
  return new Map(Object.entries(stored as Record<string, RegistryEntry>))
}

/** What a plugin can do for the workbench, by its declaration and by the internal services its tools are bound to. */
import {
  CAPABILITY_IDS,
  type CapabilityBinding,
  type CapabilityId,
  type PluginManifest,
} from '../types/plugin.ts'

/** Keyed by an internal method, or by its service and method joined with a dot. */
const CAPABILITY_OF_METHOD = new Map<string, CapabilityId>([
  ['compile', 'compile'],
  ['upload', 'upload'],
  ['board.search', 'board-manage'],
  ['board.details', 'board-manage'],
  ['board.list', 'board-manage'],
  ['select_board', 'board-select'],
  ['library.install', 'library-manage'],
  ['library.uninstall', 'library-manage'],
  ['library.list', 'library-manage'],
  ['library.search', 'library-manage'],
  ['core.list', 'platform-install'],
  ['core.install', 'platform-install'],
  ['core.search', 'platform-install'],
])

export function isCapabilityId(value: unknown): value is CapabilityId {
  return CAPABILITY_IDS.some((id) => id === value)
}

/** The binding of a capability; nothing when it has none, as in the older list form. */
export function capabilityBinding(
  { capabilities }: PluginManifest,
  id: CapabilityId,
): CapabilityBinding | undefined {
  return Array.isArray(capabilities) ? undefined : (capabilities?.[id] ?? undefined)
}

/** The capabilities that a plugin provides, each once, in the order found. */
export function impliedCapabilities({ capabilities, tools }: PluginManifest): CapabilityId[] {
  const declared = Array.isArray(capabilities) ? [] : capabilitiesToList(capabilities).filter(isCapabilityId)
  const served = (tools ?? []).flatMap(({ transport, internal }) => {
    if (transport !== 'internal' || !internal) return []
    const { service, method } = internal
    return CAPABILITY_OF_METHOD.get(method) ?? CAPABILITY_OF_METHOD.get(`${service}.${method}`) ?? []
  })
  return [...new Set([...declared, ...served])]
}

/** The labels of the plugin list: what the manifest writes, followed by what its tools imply. */
export function mergeCapabilities(manifest: PluginManifest): string[] {
  return [...new Set([...capabilitiesToList(manifest.capabilities), ...impliedCapabilities(manifest)])]
}

function capabilitiesToList(capabilities: PluginManifest['capabilities']): string[] {
  return Array.isArray(capabilities) ? capabilities : Object.keys(capabilities ?? {})
}

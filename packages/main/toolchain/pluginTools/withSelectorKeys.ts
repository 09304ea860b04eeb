import { devicePanelOf, isPortSelector } from '@larkspan/core/plugins/devicePanelOf.ts'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import type { ToolArgs } from '../../base/tools/toolContext.ts'

/** These the page fills in itself, also with what the agent has chosen. */
const FILLED_BY_PAGE = ['fqbn', 'board', 'port']

/**
 * The page sends what is chosen in a device panel under the ids of its selectors; the panel's plugin may ask for it by
 * their keys. It gets both.
 */
export function withSelectorKeys<Args extends ToolArgs>(manifest: PluginManifest, args: Args): Args {
  const selectors = devicePanelOf(manifest)?.selectors ?? []
  const byKey = selectors.flatMap(({ id, key }) =>
    key && key !== id && args[id] !== undefined && !(FILLED_BY_PAGE.includes(key) && key in args)
      ? [[key, args[id]]]
      : [],
  )
  // Whoever else chooses the port does not know the selector's id.
  const ports = selectors.filter(isPortSelector).flatMap(({ id }) => (args.port ? [[id, args.port]] : []))
  return { ...args, ...Object.fromEntries([...byKey, ...ports]) }
}

import type { PluginManifest, PluginSetting } from '../types/plugin.ts'

/** The settings of all of a plugin's groups, as one list. */
export function declaredSettings(manifest: PluginManifest): PluginSetting[] {
  return (manifest.settings ?? []).flatMap((group) => group.settings ?? [])
}

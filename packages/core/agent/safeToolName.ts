import { fnv1a } from '../text/fnv1a.ts'

/** Model services take few characters in a tool's name; the hash keeps apart what would look the same in them. */
export function safeToolName(name: string): string {
  return /^[\w-]*$/.test(name) ? name : `${name.replace(/[^\w-]+/g, '_')}_${fnv1a(name)}`
}

/** The name under which the agent knows a plugin's tool. */
export const pluginToolName = (pluginId: string, tool: string): string =>
  `plugin_${pluginId}_${safeToolName(tool)}`

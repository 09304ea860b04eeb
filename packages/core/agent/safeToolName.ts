import { fnv1a } from '../text/fnv1a.ts'

/** A request that offers a longer name is refused by some services. */
const MAX_CHARS = 64
const HASH_CHARS = 9

/** Model services take few characters in a tool's name; the hash keeps apart what would look the same in them. */
export function safeToolName(name: string, prefix = '', maxChars = MAX_CHARS): string {
  const room = Math.max(0, maxChars - prefix.length)
  if (/^[\w-]*$/.test(name) && name.length <= room) return prefix + name
  const readable = name.replace(/[^\w-]+/g, '_').slice(0, Math.max(0, room - HASH_CHARS))
  return `${prefix}${readable}_${fnv1a(name)}`
}

/** The name under which the agent knows a plugin's tool. */
export const pluginToolName = (pluginId: string, tool: string): string =>
  safeToolName(tool, `plugin_${pluginId}_`)

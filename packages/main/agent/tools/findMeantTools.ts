/** The tools that a wrong name means. Models shorten the long names of plugins' and servers' tools. */
import type { ToolDef } from '@larkspan/core/types/chat.ts'

const PREFIX = /^(?:plugin_[^_]+_|mcp__.+?__)/

/** "compile", "arduino_compile" and "plugin_arduino_compile" all mean "compile", whosever it is. */
export function findMeantTools(name: string, tools: readonly ToolDef[]): ToolDef[] {
  const ownName = (tool: ToolDef) => tool.name.replace(PREFIX, '')
  return tools.filter((tool) => name === ownName(tool) || name.endsWith(`_${ownName(tool)}`))
}

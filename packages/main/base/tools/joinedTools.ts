/** The seam through which a feature outside the agent's floor gives it tools. They follow the built-in ones. */
import type { AgentTool } from './AgentTool.ts'

const joined = new Map<string, AgentTool>()

export function joinAgentTools(tools: readonly AgentTool[]): void {
  for (const tool of tools) joined.set(tool.name, tool)
}

export const joinedTools = (): AgentTool[] => [...joined.values()]

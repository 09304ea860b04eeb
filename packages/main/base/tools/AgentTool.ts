/** The one record of a tool that the agent can call. What others must know of it stands in its row of `toolFacts.ts`. */
import { type ToolName, toolFacts } from '@larkspan/core/agent/toolFacts.ts'
import type { ToolCallResult, ToolDef } from '@larkspan/core/types/chat.ts'
import type { AgentEventTarget } from '@larkspan/engine/run/AgentRunnerOptions.ts'
import type { ToolRun } from './ToolRun.ts'
import type { ToolArgs } from './toolContext.ts'

export interface AgentTool extends Omit<ToolDef, 'concurrencySafe'> {
  name: ToolName
  /** Further names to which it answers; no model is told of them. */
  aliases?: ToolName[]
  /** Whether the model is told of it; always when absent. A tool that is not offered still answers. */
  isOffered?(facts: SessionToolFacts): boolean
  /**
   * The arguments are a model's, of any shape. It fails by answering a `toolError`, or by throwing; any other answer is
   * a success unless its `failed` is true.
   * Absent for a tool that the engine answers itself.
   */
  run?(args: ToolArgs, run: ToolRun, event: AgentEventTarget): ToolCallResult | Promise<ToolCallResult>
}

/** What a model is told of it. */
export function toToolDef({ name, description, parameters }: AgentTool): ToolDef {
  return { name, description, parameters, concurrencySafe: toolFacts(name)?.concurrencySafe }
}

/** What decides which tools a session is offered. A fact that could not be established is absent, and hides nothing. */
export interface SessionToolFacts {
  projectType?: string
  hasMcpServers?: boolean
  hasPlugins?: boolean
  hasSkills?: boolean
  /** The project's type has a board and a port. */
  isEmbedded?: boolean
}

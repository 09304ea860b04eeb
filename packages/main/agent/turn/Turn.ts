/** All in which a turn of the chat, a background run and a scheduled run differ. */
import type { RunResult } from '@larkspan/core/types/agentRun.ts'
import type { ChatMessage, StreamChunk, ToolDef } from '@larkspan/core/types/chat.ts'
import type { AgentMode } from '@larkspan/core/types/permissions.ts'
import type { TurnBatch } from '@larkspan/engine/changes/FileChange.ts'
import type { FileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import type {
  AgentEventTarget,
  AgentRunnerOptions,
  HostInteraction,
} from '@larkspan/engine/run/AgentRunnerOptions.ts'
import type { ToolRunOptions } from '../../base/tools/ToolRun.ts'
import type { TurnModel } from '../models/TurnModel.ts'
import type { ExecuteTool } from '../tools/createExecuteTool.ts'

export interface Turn {
  model: TurnModel
  /** The conversation, ending with the user's request. */
  messages: readonly ChatMessage[]
  sessionId?: string
  userMessageId?: string
  /** Of the message that the answer will be. */
  replyId?: string
  /** The paths have passed the guard. */
  scope: ToolRunOptions['scope']
  /** The user's own project, where the turn works on a copy: the index knows only the original. */
  realProjectPath?: string
  agentMode: AgentMode
  hasLeftAuto?(): boolean
  activeFile?: string
  productStage?: string
  /** Ends the changing part of the system prompt. */
  notes?: string

  signal: AbortSignal
  /** Who is asked for consent, for a plan's approval and for answers. */
  user: HostInteraction
  /** Hears the engine and the tools. */
  event: AgentEventTarget
  /** Hears the model's stream, and the credits that anything in the turn has cost. */
  onChunk(chunk: StreamChunk): void
  onCallStart?(): void
  onHistoryMessage?(message: ChatMessage): void

  tracker: FileChangeTracker
  /** Without it the turn has every tool, MCP servers' too, and may delegate to sub-agents. */
  toolPolicy?: ToolPolicy
  /** What this host adds to the tools' surroundings, or takes from them. */
  toolOptions?: Partial<ToolRunOptions>
  limits?: Pick<AgentRunnerOptions, 'maxTurns' | 'maxTurnsCeiling' | 'budget'>
  /** An approved plan is the turn's answer. */
  endsWithPlan?: boolean
}

export interface ToolPolicy {
  /** What the model is shown, given the catalogue. */
  choose(catalogue: ToolDef[]): ToolDef[]
  /** A model can call what it was never shown, so the calls need a gate of their own. */
  gate(execute: ExecuteTool): ExecuteTool
}

export interface TurnResult {
  result: RunResult
  /** The turn's messages, and those that it added. */
  history: ChatMessage[]
  /** What it did to the files. */
  batch: TurnBatch
}

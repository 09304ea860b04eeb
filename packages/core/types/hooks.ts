/** The programs that the user has run before and after the agent's tool calls: the setting "hooks". */

export type HookEvent = 'PreToolUse' | 'PostToolUse'

export interface ToolHookConfig {
  name: string
  event: HookEvent
  /** The path of a program; no shell reads it. */
  command: string
  args?: string[]
  /** Absent means enabled. */
  enabled?: boolean
  /** "block" refuses the call when a PreToolUse hook fails. */
  failMode?: 'allow' | 'block'
  /** Exact tool names; all tools when absent or empty. */
  matchTools?: string[]
  timeoutMs?: number
}

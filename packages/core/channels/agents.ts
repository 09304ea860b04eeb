/** Background agents in copies of the project. */

import { chatMessage, displayMessage, userAnswer } from '../agent/messageChecks.ts'
import { fields, list, maybe, text } from '../json/checks.ts'
import type { Result } from '../result.ts'
import type { DisplayMessage } from '../types/conversation.ts'
import type { AgentRunRecord } from '../unattended/agentRun.ts'
import type { PatchApplyResult, RunPatch } from '../unattended/runPatch.ts'
import { changeSignal, request, requestBy, requestWith, shapedEvent } from './define.ts'

const sessionId = ['sessionId', text] as const

const startRequest = fields({
  prompt: maybe(text),
  projectPath: maybe(text),
  /** All but "write" and "plan" means read-only. */
  mode: maybe(text),
  provider: maybe(text),
  model: maybe(text),
  modelId: maybe(text),
  localProvider: maybe(fields({ type: text, apiKey: text, baseURL: maybe(text), model: text })),
  /** A conversation that moves over from the chat, as the model and as the user have it. */
  messages: maybe(list(chatMessage)),
  displayMessages: maybe(list(displayMessage)),
})
export type AgentStartRequest = ReturnType<typeof startRequest>

const decision = fields({
  sessionId: text,
  /** Without it, whatever waits is meant. */
  decisionId: maybe(text),
  action: maybe(text),
  feedback: maybe(text),
  mode: maybe(text),
  answers: maybe(list(maybe(userAnswer))),
})
export type AgentDecision = ReturnType<typeof decision>

export interface AgentPeek {
  run: AgentRunRecord
  /** Its turn is over, so the saved chat can be opened. */
  attachable: boolean
  /** It lives in this process, so it can be shown and continued in the AI column. */
  canAttach: boolean
}

export const agents = {
  list: request('agents:list').gives<AgentRunRecord[]>(),
  peek: request('agents:peek', sessionId).gives<Result<AgentPeek>>(),
  messages: request('agents:messages', sessionId).gives<Result<{ messages: DisplayMessage[] }>>(),
  send: request('agents:send', sessionId, ['text', text]).gives<Result>('prefers-saved-files'),
  start: requestWith('agents:start', startRequest).gives<Result<{ runId: string; sessionId: string }>>(
    'prefers-saved-files',
  ),
  stop: request('agents:stop', sessionId).gives<Result>(),
  resolve: requestWith('agents:resolve', decision).gives<Result>('prefers-saved-files'),
  getPatch: request('agents:getPatch', sessionId).gives<Result<RunPatch & { patch: string }>>(),
  openWorktree: request('agents:openWorktree', sessionId).gives<
    Result<{ path: string; realWorkspace: string; kind: 'worktree' | 'copy' }>
  >(),
  apply: requestBy(
    'agents:apply',
    fields({ sessionId: text, paths: maybe(list(text)) }),
    (sessionId: string, options?: { paths?: string[] }) => ({
      sessionId,
      ...(options?.paths && { paths: options.paths }),
    }),
  ).gives<Result<PatchApplyResult & { remaining: number }>>('needs-saved-files'),
  discard: request('agents:discard', sessionId).gives<Result>(),
  archive: request('agents:archive', sessionId).gives<Result>(),
  onChanged: changeSignal('agents:changed'),
  onOpen: shapedEvent('agents:open', (payload): { sessionId?: string } => payload ?? {}),
}

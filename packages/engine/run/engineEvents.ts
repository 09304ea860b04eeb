/** The envelope for a host that stores a session's events: by `seq` they can be replayed in order, each once. */
import type { AgentStreamEvent, PlanEvent, ToolStepEvent } from '@larkspan/core/types/agentRun.ts'

/** Rises when a type or a payload changes. */
export const ENGINE_EVENT_VERSION = 1

interface Payloads {
  stream: AgentStreamEvent
  toolStep: ToolStepEvent
  plan: PlanEvent
}

export function createEngineEvent<Type extends keyof Payloads>(
  type: Type,
  seq: number,
  payload: Payloads[Type],
  sessionId?: string,
) {
  return {
    version: ENGINE_EVENT_VERSION,
    seq,
    type,
    ts: Date.now(),
    ...(sessionId && { sessionId }),
    payload,
  }
}

export function createSeqCounter(start = 0) {
  let seq = start
  return { next: () => ++seq, current: () => seq }
}

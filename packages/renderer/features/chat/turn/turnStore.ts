/** The running turn and all that stands between the messages and the composer. It lasts as long as the conversation. */
import type { TurnReview } from '@larkspan/core/git/review.ts'
import type { Result } from '@larkspan/core/result.ts'
import type { PlanEvent } from '@larkspan/core/types/agentRun.ts'
import type { ActivePlan, DisplayMessage } from '@larkspan/core/types/conversation.ts'
import type { BatchSummary } from '@larkspan/core/types/fileChanges.ts'
import type { ToolPendingEvent, UserQuestionEvent } from '@larkspan/core/types/turn.ts'
import { bridge } from '../../../base/bridge.ts'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../../base/kit/makeStore.ts'
import { aiStore, type FileResults } from '../aiStore.ts'
import { type Draft, putBack } from '../composer/composerStore.ts'
import type { TurnError } from './turnError.ts'
import { userMessageOf } from './userMessageOf.ts'
import type { WorkContext } from './workContext.ts'

export interface RunningTurn {
  replyId: string
  /** The old answer, which is back unless the new one is finished. */
  replaced?: DisplayMessage[]
  /** Settles when the core process has answered; never rejects. */
  ended: Promise<void>
  /** Holds the request back if the core process has not got it yet. */
  cancel(): void
  /** Ends the reply as it stands, or with these last words, and stops listening, without waiting for the core process. */
  close(lastWords?: string): void
  notePlan(plan: ActivePlan): void
}

/** A rewind that the user has yet to confirm. */
export interface RewindRequest {
  target: DisplayMessage
  removedCount: number
  /** The file changes of the turns from the target on. */
  batches: BatchSummary[]
  /** Requests from the target on whose changes stay in the code, since they are too old to be taken back. */
  settled: { text: string; hasCheckpoint: boolean }[]
}

export interface TurnState {
  running?: RunningTurn
  queue: Draft[]
  /** How many actions are changing the chat just now. Meanwhile no message goes out. */
  holds: number
  /** The user has changed the chat since the last turn. The queue waits until something is sent. */
  isInterrupted: boolean
  /** What the last turn was about. Its work is taken up there. */
  lastPlace?: WorkContext
  /** The patterns whose calls need no card any more. */
  sessionRules: string[]

  pendingTool?: ToolPendingEvent
  pendingPlan?: PlanEvent
  pendingQuestion?: UserQuestionEvent

  progress?: string
  retry?: { count: number; max: number; at: number }
  extension?: { turn: number; limit: number }
  /** Nothing has been heard for long, although no step is under way. */
  isStalled: boolean

  error?: TurnError
  /** What the last turn with changes did to the files. Only `lastChanges.ts` sets it. */
  lastChanges?: Result<{ review: TurnReview }>
  /** The request whose changes stand on a card, unless the user has put it away. A chat that is opened again has none. */
  cardOf?: string
  undoNotice?: FileResults & { ranCommands: boolean }
  rewind?: RewindRequest
}

export const turnStore = makeStore<TurnState>(() => ({
  queue: [],
  holds: 0,
  isInterrupted: false,
  sessionRules: [],
  isStalled: false,
}))

/** The agent, or the user with a copy, goes on in another project or with another board: what is to follow goes along. */
export function moveAlong(from: string | undefined, change: Partial<WorkContext>): void {
  const { queue, lastPlace } = turnStore.getState()
  // In place, since the messages of the queue are known by identity.
  for (const place of new Set([lastPlace, ...queue.map((draft) => draft.place)]))
    if (place && place.project?.path === from) Object.assign(place, change)
}

export const NO_CARDS = { pendingTool: undefined, pendingPlan: undefined, pendingQuestion: undefined }

/** The decisions whose cards are open. */
export const decisionsOf = ({ pendingTool, pendingPlan, pendingQuestion }: TurnState): string[] =>
  [pendingTool, pendingPlan, pendingQuestion].flatMap((pending) => pending?.decisionId ?? [])

/** Whether a card stands above the composer whose button is the user's next step. */
export const asksUser = ({ pendingTool, pendingPlan, pendingQuestion, error, rewind }: TurnState): boolean =>
  Boolean(pendingTool ?? pendingPlan ?? pendingQuestion ?? error ?? rewind)

/** The chat as it is to stand if the running turn does not come to an answer. */
export function withReplaced(chat: DisplayMessage[]): DisplayMessage[] {
  const { replyId, replaced = [] } = turnStore.getState().running ?? {}
  return chat.flatMap((message) => (message.id === replyId ? [...replaced, message] : message))
}

export function resetTurnStore(): void {
  turnStore.setState(({ holds }) => ({ ...turnStore.getInitialState(), holds }), true)
}

/** Asks the core process to stop. The turn then ends like any other, and the next queued message goes out. */
export function cancelTurn(): void {
  const { running } = turnStore.getState()
  if (!running) return
  running.cancel()
  turnStore.setState(NO_CARDS)
  bridge.ai.cancelAgent().catch(ignoreFailure)
}

/** The Stop button: nothing follows either. What was queued goes back to where it was written. */
export function stopTurnAndQueue(): void {
  const { queue } = turnStore.getState()
  turnStore.setState({ queue: [] })
  putBack(queue)
  cancelTurn()
}

/**
 * For a conversation or a task that leaves the chat. The reply ends with these words, after the plan that waits for the
 * user: its card goes. What was queued stays as unanswered requests. Answers whether a turn was running.
 */
export function abandonTurn(lastWords = ''): boolean {
  const { running, pendingPlan, queue } = turnStore.getState()
  turnStore.setState({ queue: [] })
  cancelTurn()
  running?.close([pendingPlan?.plan, lastWords].filter(Boolean).join('\n\n'))
  // With any change to the messages, the editing of one ends.
  if (queue.length > 0)
    aiStore.setState(({ chatMessages }) => ({ chatMessages: [...chatMessages, ...queue.map(userMessageOf)] }))
  return running !== undefined
}

/** One background run while this process knows it: its state, its conversation, and the decision it may wait for. */
import {
  applyTurnEvent,
  emptyReply,
  interruptOpenSteps,
  type TurnEvent,
} from '@larkspan/core/agent/applyTurnEvent.ts'
import type { AgentDecision } from '@larkspan/core/channels/agents.ts'
import { cutTextFromEnd } from '@larkspan/core/text/cutText.ts'
import type { ChatMessage } from '@larkspan/core/types/chat.ts'
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import {
  type AgentPendingDecision,
  type AgentRunRecord,
  type AgentRunState,
  isActive,
} from '@larkspan/core/unattended/agentRun.ts'
import type { TurnModel } from '../../agent/models/TurnModel.ts'
import { appLanguage, say } from '../../base/say.ts'
import type { ToolRunOptions } from '../../base/tools/ToolRun.ts'
import { timeId } from '../timeId.ts'

const SAVE_DELAY_MS = 1200
const MAX_OUTPUT_CHARS = 12_000
const ACTIONS = {
  tool: ['approve', 'reject', 'feedback'],
  plan: ['approve', 'approve-auto', 'reject', 'feedback'],
}

export type Answer = Omit<AgentDecision, 'sessionId'>

interface RuntimeHooks {
  save(record: AgentRunRecord): void
  /** The run has entered a new state. */
  notifyUser(record: AgentRunRecord): void
}

export interface RunModel {
  model: TurnModel
  /** Of a run on the user's own key. */
  localProvider?: ToolRunOptions['customVision']
}

export class AgentRuntime {
  readonly record: AgentRunRecord
  readonly runsOn: RunModel
  readonly #hooks: RuntimeHooks
  displayMessages: DisplayMessage[]
  /** What the model has seen, from which the next turn goes on. */
  history: ChatMessage[] = []
  /** What it has said since the latest of those messages. */
  halfAnswer = ''
  /** Settles when the running turn has ended and cleared up; absent between turns. */
  turn: Promise<void> | undefined
  /** Its chat was deleted: nothing of it may be written any more. */
  isDeleted = false
  #stopping = new AbortController()
  #answer: ((answer: Answer) => void) | undefined
  #saveTimer: NodeJS.Timeout | undefined

  constructor(
    record: AgentRunRecord,
    runsOn: RunModel,
    hooks: RuntimeHooks,
    handedOver: DisplayMessage[] = [],
  ) {
    this.record = record
    this.runsOn = runsOn
    this.#hooks = hooks
    this.displayMessages = handedOver
      .filter(({ role, content, workLog }) => role === 'user' || content || workLog?.length)
      .map(interruptOpenSteps)
  }

  get signal(): AbortSignal {
    return this.#stopping.signal
  }

  /** Without a text the conversation already ends with the user's request. */
  beginTurn(userText?: string): void {
    this.#stopping = new AbortController()
    this.halfAnswer = ''
    if (userText) {
      this.history.push({ role: 'user', content: userText })
      this.displayMessages.push({ id: newMessageId(), role: 'user', content: userText })
    }
    this.displayMessages.push(emptyReply(newMessageId(), Date.now()))
    this.#enter('working', {
      error: '',
      lastOutput: '',
      startedAt: Date.now(),
      endedAt: null,
      endedAs: undefined,
      changedFiles: undefined,
      isolationKind: undefined,
      isolationNote: undefined,
      realWorkspace: undefined,
    })
  }

  /** Adds to the reply of the running turn. */
  hear(event: TurnEvent): void {
    const reply = this.displayMessages.pop()
    if (reply) this.displayMessages.push(applyTurnEvent(reply, event, appLanguage()))
  }

  appendOutput(text: string): void {
    const joined = (this.record.lastOutput + text).replace(/\n{3,}/g, '\n\n').trimStart()
    this.record.lastOutput =
      joined.length > MAX_OUTPUT_CHARS ? `…${cutTextFromEnd(joined, MAX_OUTPUT_CHARS - 1)}` : joined
    this.#saveTimer ??= setTimeout(() => this.flush(), SAVE_DELAY_MS)
  }

  flush(): void {
    clearTimeout(this.#saveTimer)
    this.#saveTimer = undefined
    if (!this.isDeleted) this.#hooks.save(this.record)
  }

  /** Waits as long as it takes. When the run ends meanwhile, the answer is empty. */
  ask(pending: AgentPendingDecision): Promise<Answer> {
    if (this.signal.aborted) return Promise.resolve({})
    const { promise, resolve } = Promise.withResolvers<Answer>()
    this.#answer = resolve
    this.hear({ kind: 'wait', at: Date.now() })
    this.#enter('needs_input', { pending })
    return promise
  }

  /** Throws when the answer does not fit what waits. */
  resolveDecision({ action = 'reject', ...answer }: Answer): void {
    const { pending } = this.record
    if (!pending) throw new Error(say('background.nothingWaits'))
    if (answer.decisionId && answer.decisionId !== pending.decisionId)
      throw new Error(say('background.staleDecision'))
    if (pending.kind !== 'question' && !ACTIONS[pending.kind].includes(action))
      throw new Error(say('background.badDecision', { action }))
    this.hear({ kind: 'goOn', at: Date.now() })
    this.#enter('working')
    this.#answer?.({ ...answer, action })
  }

  /** The first ending counts: what the turn makes of a stop or a credit cap changes nothing. */
  end(state: Exclude<AgentRunState, 'working' | 'needs_input'>, fields: Partial<AgentRunRecord> = {}): void {
    if (!isActive(this.record)) return
    this.#stopping.abort()
    this.#enter(state, { ...fields, endedAt: Date.now() })
    this.#answer?.({})
  }

  /** What a run has changed waits for review, also when a stop, a quit or a credit cap has ended it already. */
  endWithChanges(changedFiles: number, ending: Pick<AgentRunRecord, 'error' | 'endedAs'>): void {
    const { state } = this.record
    if (isActive(this.record)) this.end('review', { ...ending, changedFiles })
    else {
      // Of the ending the user has heard.
      Object.assign(this.record, { state: 'review', endedAs: state, changedFiles })
      this.flush()
    }
  }

  #enter(state: AgentRunState, fields: Partial<AgentRunRecord> = {}): void {
    Object.assign(this.record, { state, pending: null }, fields)
    this.flush()
    this.#hooks.notifyUser(this.record)
  }
}

const newMessageId = () => `bgm_${timeId(Date.now(), '_')}`

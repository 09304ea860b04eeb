/** What turns have asked the user. Each question ends once: by its answer, or with its turn, as when the page leaves. */
import type { PlanDecision, ToolDecision } from '@larkspan/core/types/agentRun.ts'
import type { AskUserAnswers } from '@larkspan/core/types/askUser.ts'

const LONG_MS = 300_000

const askedAt = new Map<string, number>()

class Decisions<Answer> {
  readonly #waiting = new Map<string, (answer: Answer) => void>()
  readonly #unanswered: Answer

  constructor(unanswered: Answer) {
    this.#unanswered = unanswered
  }

  wait(id: string, signal: AbortSignal): Promise<Answer> {
    const { promise, resolve } = Promise.withResolvers<Answer>()
    const giveUp = () => this.answer(id, this.#unanswered)
    signal.addEventListener('abort', giveUp)
    askedAt.set(id, Date.now())
    this.#waiting.set(id, (answer) => {
      this.#waiting.delete(id)
      askedAt.delete(id)
      signal.removeEventListener('abort', giveUp)
      resolve(answer)
    })
    if (signal.aborted) giveUp()
    return promise
  }

  /** False when nothing waits under the id, as for a card that is out of date. */
  answer(id: string, answer: Answer): boolean {
    const settle = this.#waiting.get(id)
    settle?.(answer)
    return settle !== undefined
  }
}

export const toolDecisions = new Decisions<ToolDecision>({ action: 'reject' })
export const planDecisions = new Decisions<PlanDecision>({ action: 'reject' })
export const userAnswers = new Decisions<AskUserAnswers>({ answers: null })

/** The user may have left the machine, and nothing else should wait for them. */
export const isLongUnanswered = (): boolean => Math.min(...askedAt.values()) <= Date.now() - LONG_MS

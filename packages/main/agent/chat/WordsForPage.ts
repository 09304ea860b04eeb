/**
 * A turn's words on their way to the page. What a fast model says while the page still reads is joined: a page that had
 * to work off millions of pieces would hear of a Stop only after them.
 */
import type { OfTurn, TurnStreamEvent } from '@larkspan/core/types/turn.ts'
import { sendManyToPage } from '../../base/events.ts'
import { inPieces } from '../../base/inPieces.ts'

type Kind = 'content' | 'reasoning'

export class WordsForPage {
  readonly #turnId: string | undefined
  #waiting: { kind: Kind; text: string }[] = []
  readonly #send = inPieces(() => (this.#waiting.length > 0 ? this.flush() : undefined))

  constructor(turnId: string | undefined) {
    this.#turnId = turnId
  }

  add(kind: Kind, text: string): void {
    const last = this.#waiting.at(-1)
    if (last?.kind === kind) last.text += text
    else this.#waiting.push({ kind, text })
    void this.#send()
  }

  /** Sends at once what still waits, for what is said next must come after it. */
  async flush(): Promise<void> {
    const events = this.#waiting.splice(0).map(
      ({ kind, text }): OfTurn<TurnStreamEvent> => ({
        content: '',
        done: false,
        [kind]: text,
        turnId: this.#turnId,
      }),
    )
    if (events.length > 0) await sendManyToPage('ai:onAgentStream', events)
  }
}

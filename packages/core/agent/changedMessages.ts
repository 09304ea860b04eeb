/**
 * A long chat is saved again and again, and each time little of it is new. Page and core process both remember the save
 * before, so that only what follows the first changed message is sent.
 */
import { fields, maybe, number, text } from '../json/checks.ts'

interface Save<Message> {
  id: string
  messages: readonly Message[]
}

/** The messages that are sent follow the first `kept` ones of the save `after`. */
export const sentPart = fields({ save: text, after: maybe(text), kept: number })
export type SentPart = ReturnType<typeof sentPart>

/** The page's end. Whoever changes a message puts another object in its place. */
export class SaveSender<Message> {
  #last: Save<Message> | undefined

  /** What is to be sent so that the other end has all of these. No other save, of whichever page, has this id. */
  take(messages: readonly Message[], id: string): { messages: Message[]; part: SentPart } {
    const last = this.#last
    const kept = last ? countShared(last.messages, messages) : 0
    this.#last = { id, messages }
    return { messages: messages.slice(kept), part: { save: id, after: last?.id, kept } }
  }

  /** A save may not have arrived: the next is sent whole. */
  forget(): void {
    this.#last = undefined
  }
}

/** The core process's end. */
export class SaveReceiver<Message> {
  #last: Save<Message> | undefined

  /** The whole chat. Throws when the save that this one follows is unknown. */
  put(messages: Message[], { save, after, kept }: SentPart): Message[] {
    if (kept > 0 && this.#last?.id !== after) throw new Error('The save before this one is unknown')
    const whole = [...(this.#last?.messages.slice(0, kept) ?? []), ...messages]
    this.#last = { id: save, messages: whole }
    return whole
  }
}

/** How many objects at their beginning both lists have in common. */
export function countShared(one: readonly unknown[], other: readonly unknown[]): number {
  const first = one.findIndex((entry, index) => entry !== other[index])
  return first < 0 ? one.length : first
}

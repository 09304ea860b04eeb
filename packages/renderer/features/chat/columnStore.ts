/** What the AI column shows, and who asks for its keyboard. */
import { makeStore } from '../../base/kit/makeStore.ts'

interface ColumnStore {
  /** The background session that stands in place of the chat. */
  attached?: string
  /** Each increase gives the composer the keyboard. */
  focusTick: number
}

export const columnStore = makeStore<ColumnStore>(() => ({ focusTick: 0 }))

/** Without a session the chat is back. */
export const attachAgent = (attached?: string): void => columnStore.setState({ attached })

export const focusAI = (): void => columnStore.setState(({ focusTick }) => ({ focusTick: focusTick + 1 }))

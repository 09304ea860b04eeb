/**
 * A question before something that cannot be undone; `ConfirmHost` draws it. The browser's own `confirm` stops the
 * page while it is open, so a window that is closed meanwhile would go without saving.
 */
import { makeStore } from './makeStore.ts'

interface Confirmation {
  /** The verb on the button that says yes. */
  action: string
  question: string
  /** Either answer is as good: nothing is lost by a yes. */
  isOffer: boolean
  answer(isConfirmed: boolean): void
}

export const confirmStore = makeStore<{ open?: Confirmation }>(() => ({}))

/** A question that is still open counts as declined. */
export function askToConfirm(action: string, question: string, { isOffer = false } = {}): Promise<boolean> {
  confirmStore.getState().open?.answer(false)
  return new Promise((resolve) => {
    const answer = (isConfirmed: boolean) => {
      confirmStore.setState({ open: undefined })
      resolve(isConfirmed)
    }
    confirmStore.setState({ open: { action, question, isOffer, answer } })
  })
}

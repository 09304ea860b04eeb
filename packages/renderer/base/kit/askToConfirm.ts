/**
 * A question before something that cannot be undone; `ConfirmHost` draws it. The browser's own `confirm` stops the
 * page while it is open, so a window that is closed meanwhile would go without saving.
 */
import { makeStore } from './makeStore.ts'

export interface Confirmation {
  title: string
  /** The verb on the button that says yes. */
  action: string
  question: string
  /** Either answer is as good: nothing is lost by a yes. */
  isOffer: boolean
  /** Another way to say yes, by which something is lost. */
  other?: { action: string; choose(): void }
  answer(isConfirmed: boolean): void
}

type Choice = 'yes' | 'other' | undefined

export const confirmStore = makeStore<{ open?: Confirmation }>(() => ({}))

/** A question that is still open counts as declined. */
export const askToConfirm = async (
  action: string,
  question: string,
  { isOffer = false } = {},
): Promise<boolean> => (await ask({ title: action, action, question, isOffer })) === 'yes'

/** With two ways to go on, of which only the `other` loses something; nothing when neither is wanted. */
export const askWhich = (title: string, question: string, action: string, other: string): Promise<Choice> =>
  ask({ title, action, question, isOffer: true }, other)

function ask(shown: Omit<Confirmation, 'other' | 'answer'>, other?: string): Promise<Choice> {
  confirmStore.getState().open?.answer(false)
  return new Promise((resolve) => {
    const end = (choice: Choice) => {
      confirmStore.setState({ open: undefined })
      resolve(choice)
    }
    confirmStore.setState({
      open: {
        ...shown,
        other: other === undefined ? undefined : { action: other, choose: () => end('other') },
        answer: (isConfirmed) => end(isConfirmed ? 'yes' : undefined),
      },
    })
  })
}

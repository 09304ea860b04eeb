/** Short messages that need no answer and go by themselves; `ToastHost` draws them. */
import { makeStore } from './makeStore.ts'

const SHOWN_MS = 3000
const FADE_MS = 300

export interface Toast {
  id: number
  text: string
  fading: boolean
}

export const toastStore = makeStore<{ toasts: Toast[] }>(() => ({ toasts: [] }))

let lastId = 0

export function showToast(text: string): void {
  const id = ++lastId
  change((toasts) => [...toasts, { id, text, fading: false }])
  setTimeout(() => {
    change((toasts) => toasts.map((toast) => (toast.id === id ? { ...toast, fading: true } : toast)))
    setTimeout(() => change((toasts) => toasts.filter((toast) => toast.id !== id)), FADE_MS)
  }, SHOWN_MS)
}

function change(next: (toasts: Toast[]) => Toast[]): void {
  toastStore.setState(({ toasts }) => ({ toasts: next(toasts) }))
}

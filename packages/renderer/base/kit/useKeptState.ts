import type { SetStateAction } from 'react'
import { makeStore } from './makeStore.ts'

const makeForms = () => makeStore<Record<string, unknown>>(() => ({}))
const forms = makeForms()
/** The core process keeps a copy of them, so nothing secret may be among them. */
export const lastingForms = makeForms()

type KeptState<T> = [value: T, set: (next: SetStateAction<T>) => void, drop: () => void]

/**
 * Like `useState`, for what the user writes in a form: after Escape, or a look at another page, it is there again when the
 * form comes back. The third function is for when it has been saved or given up: what has been written since stays.
 */
export const useKeptState = <T>(key: string, start: T): KeptState<T> => useFormIn(forms, key, start)

/** The same for what took the user some time to write: it outlasts the window too. */
export const useLastingState = <T>(key: string, start: T): KeptState<T> => useFormIn(lastingForms, key, start)

/** Somebody else is at the keyboard now. */
export function forgetForms(): void {
  for (const store of [forms, lastingForms]) store.setState({}, true)
}

function useFormIn<T>(store: typeof forms, key: string, start: T): KeptState<T> {
  const valueIn = (kept: Record<string, unknown>) => (key in kept ? (kept[key] as T) : start)
  const shown = store(valueIn)
  const drop = (kept: Record<string, unknown>) => {
    const { [key]: _dropped, ...others } = kept
    const now = valueIn(kept)
    return now === shown ? others : { ...others, [key]: writtenAfter(shown, now) }
  }
  return [
    shown,
    (next) => store.setState((kept) => ({ [key]: next instanceof Function ? next(valueIn(kept)) : next })),
    () => store.setState(drop, true),
  ]
}

const writtenAfter = (before: unknown, now: unknown): unknown =>
  typeof before === 'string' && typeof now === 'string' && now.startsWith(before)
    ? now.slice(before.length)
    : now

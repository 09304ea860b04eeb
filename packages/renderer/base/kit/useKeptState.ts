import { type SetStateAction, useState } from 'react'

const kept = new Map<string, unknown>()

/**
 * Like `useState`, for what the user writes in a form: after Escape, or a look at another page, it is there again when the
 * form comes back. The third function is for when it has been saved or given up.
 */
export function useKeptState<T>(
  key: string,
  start: T,
): [value: T, set: (next: SetStateAction<T>) => void, drop: () => void] {
  const [value, setValue] = useState(kept.has(key) ? (kept.get(key) as T) : start)

  function set(next: SetStateAction<T>) {
    setValue((before) => {
      const value = next instanceof Function ? next(before) : next
      kept.set(key, value)
      return value
    })
  }
  function drop() {
    kept.delete(key)
    setValue(start)
  }
  return [value, set, drop]
}

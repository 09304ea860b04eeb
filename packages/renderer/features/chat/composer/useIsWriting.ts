import { type RefObject, useEffect, useEffectEvent, useState } from 'react'

const PAUSE_MS = 2000

/** Whether the user is in the middle of writing there. An input method's word is never left half-written. */
export function useIsWriting(input: RefObject<HTMLElement | null>, onPause: () => void): boolean {
  const [isWriting, setWriting] = useState(false)
  const endAtPause = useEffectEvent(() => {
    onPause()
    setWriting(false)
  })
  useEffect(() => {
    const field = input.current!
    const listening = new AbortController()
    let pause: ReturnType<typeof setTimeout> | undefined
    function note({ type, isComposing }: Event & { isComposing?: boolean }) {
      clearTimeout(pause)
      setWriting(type !== 'blur')
      if (type !== 'blur' && type !== 'compositionstart' && !isComposing)
        pause = setTimeout(() => endAtPause(), PAUSE_MS)
    }
    for (const type of ['compositionstart', 'compositionend', 'input', 'blur'])
      field.addEventListener(type, note, { signal: listening.signal })
    return () => {
      listening.abort()
      clearTimeout(pause)
    }
  }, [input])
  return isWriting
}

import { useEffect, useReducer } from 'react'

/** Redraws the component once a second, for a text that counts time. */
export function useEverySecond(isOn: boolean): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    if (!isOn) return
    const timer = setInterval(redraw, 1000)
    return () => clearInterval(timer)
  }, [isOn])
}

import { useEffect, useState } from 'react'

/** Whether it is so, or was until this long ago. */
export function useLingering(isOn: boolean, forMs: number): boolean {
  const [lingers, setLingers] = useState(isOn)
  useEffect(() => {
    if (isOn) return setLingers(true)
    const timer = setTimeout(() => setLingers(false), forMs)
    return () => clearTimeout(timer)
  }, [isOn, forMs])
  return lingers
}

import { useEffect, useState } from 'react'

/** The time in milliseconds, read again at this interval, for texts such as "5 minutes ago". */
export function useNow(intervalMs = 30_000): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), intervalMs)
    return () => clearInterval(timer)
  }, [intervalMs])
  return now
}

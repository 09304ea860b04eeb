import { useEffect, useRef, useState } from 'react'
import { isMotionReduced } from '../../base/isMotionReduced.ts'

/** A number that eases from where it stands to its target, once a frame. */
export function useAnimatedNumber(target: number, durationMs = 300): number {
  const goal = Number.isFinite(target) ? target : 0
  const [shown, setShown] = useState(0)
  const latest = useRef(0)

  useEffect(() => {
    const from = latest.current
    const startedAt = performance.now()
    let frame = requestAnimationFrame(function step() {
      const rest = isMotionReduced() ? 0 : 1 - Math.min(1, (performance.now() - startedAt) / durationMs)
      latest.current = goal - (goal - from) * rest ** 2
      setShown(latest.current)
      if (latest.current !== goal) frame = requestAnimationFrame(step)
    })
    return () => cancelAnimationFrame(frame)
  }, [goal, durationMs])

  return shown
}

import { type DependencyList, useEffect, useEffectEvent } from 'react'
import { ignoreFailure } from './ignoreFailure.ts'

/**
 * Refreshes when the user comes back to the window, at most once in the interval; a change of the dependencies
 * starts the interval anew. A refresh that fails keeps what was shown.
 */
export function useFocusRefresh(
  refresh: () => unknown,
  dependencies: DependencyList,
  minIntervalMs = 5000,
): void {
  const runRefresh = useEffectEvent(async () => refresh())
  useEffect(() => {
    let lastRun = Number.NEGATIVE_INFINITY
    function onFocus() {
      if (performance.now() - lastRun < minIntervalMs) return
      lastRun = performance.now()
      runRefresh().catch(ignoreFailure)
    }
    window.addEventListener('focus', onFocus)
    return () => window.removeEventListener('focus', onFocus)
  }, [minIntervalMs, ...dependencies])
}

/** Start-up and shutdown are tables of named steps; this runs one. */
import { errorText } from '@larkspan/core/result.ts'

export type Step = readonly [name: string, run: () => unknown]

/**
 * Runs the steps from top to bottom, waiting for each, but for at most `limitMs`. One that fails or takes too
 * long is reported and the next one runs.
 */
export async function runSteps(
  steps: readonly Step[],
  limitMs: number,
  report: (name: string, reason: string) => void,
): Promise<void> {
  for (const [name, run] of steps) {
    const late = Promise.withResolvers<never>()
    const timer = setTimeout(() => late.reject(new Error(`not done after ${limitMs} ms`)), limitMs)
    try {
      await Promise.race([run(), late.promise])
    } catch (error) {
      report(name, errorText(error))
    } finally {
      clearTimeout(timer)
    }
  }
}

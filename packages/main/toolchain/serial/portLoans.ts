/** Which ports an uploader has at the moment. A port's own lock is only advice, and uploaders pay it no heed. */
import { oneAtATime } from '@larkspan/core/async/oneAtATime.ts'

/** Both by the port's name in lower case. */
const lent = new Set<string>()
const queues = new Map<string, ReturnType<typeof oneAtATime>>()

export const isLent = (port: string): boolean => lent.has(port.toLowerCase())

/** Lends the port to `work` once earlier loans have ended. `afterwards` finds it free, before the next loan. */
export function lendPort<T>(
  port: string,
  work: () => Promise<T>,
  afterwards: () => Promise<void>,
): Promise<T> {
  const key = port.toLowerCase()
  const inTurn = queues.getOrInsertComputed(key, oneAtATime)
  return inTurn(async () => {
    lent.add(key)
    try {
      return await work()
    } finally {
      lent.delete(key)
      await afterwards()
    }
  })
}

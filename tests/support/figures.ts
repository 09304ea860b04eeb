/** What a file of `tests/bench` gives `npm run bench`: it exports `measure(): Promise<Figure[]>`. */

import { readFileSync } from 'node:fs'

export interface Figure {
  what: string
  value: number
  /** Milliseconds when absent. */
  unit?: string
  /** What the same machine needs in the same run for the bare task, in the same unit. */
  floor?: { what: string; value: number }
  /** The highest value that keeps the promise. */
  limit?: number
}

/** How many milliseconds something takes. */
export async function time(run: () => unknown): Promise<number> {
  const start = performance.now()
  await run()
  return performance.now() - start
}

/** What a process holds in memory at the moment. */
export const memoryMbOf = (pid: number): number =>
  Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))![1]) / 1024

export function percentile(values: number[], percent: number): number {
  const sorted = values.toSorted((a, b) => a - b)
  return sorted[Math.max(Math.ceil((sorted.length * percent) / 100) - 1, 0)] ?? Number.NaN
}

export const median = (values: number[]): number => percentile(values, 50)

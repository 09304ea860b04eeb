/** The calls that may be builds, each under a name: by it the page tells their events apart, and ends one alone. */
import { randomUUID } from 'node:crypto'
import type { BuildName } from '@larkspan/core/types/build.ts'

interface NamedBuild {
  name: BuildName
  cancel: AbortController
}

const running = new Set<NamedBuild>()

/** Runs the work under the id that the page gave it, or else under a new one. A cancel of that name aborts the signal. */
export async function asBuild<T>(
  { buildId = randomUUID(), ...rest }: Omit<BuildName, 'buildId'> & { buildId?: string },
  work: (name: BuildName, cancelled: AbortSignal) => Promise<T>,
): Promise<T> {
  const build = { name: { buildId, ...rest }, cancel: new AbortController() }
  running.add(build)
  try {
    return await work(build.name, build.cancel.signal)
  } finally {
    running.delete(build)
  }
}

/** The running builds of that id; without one, all. */
export const findBuilds = (buildId?: string): NamedBuild[] =>
  [...running].filter(({ name }) => buildId === undefined || name.buildId === buildId)

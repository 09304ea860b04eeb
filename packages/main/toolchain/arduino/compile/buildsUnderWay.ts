/** The compiles, uploads and exports that are running, for whoever must wait for them. */

const builds = new Set<Promise<unknown>>()

export function countAsBuild<T>(build: Promise<T>): Promise<T> {
  builds.add(build)
  return build.finally(() => builds.delete(build))
}

export async function untilNoBuild(): Promise<void> {
  while (builds.size > 0) await Promise.allSettled(builds)
}

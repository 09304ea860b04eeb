/** The compiles, uploads and exports that are running, for whoever must wait for them or end them. */

const builds = new Set<Promise<unknown>>()
let cancellation = new AbortController()

/** Aborts when the user next cancels the build. For work that the compile service does not end by itself. */
export const nextCancel = (): AbortSignal => cancellation.signal

export function announceCancel(): void {
  cancellation.abort()
  cancellation = new AbortController()
}

export function countAsBuild<T>(build: Promise<T>): Promise<T> {
  builds.add(build)
  return build.finally(() => builds.delete(build))
}

export async function untilNoBuild(): Promise<void> {
  while (builds.size > 0) await Promise.allSettled(builds)
}

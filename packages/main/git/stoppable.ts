/** What may take long, and the user may end: transfers, and commits that a hook holds up. */

/** With the repository's root, the address that is being cloned, or what `commitIn` makes of a root. */
const underWay = new Map<AbortController, string>()

/** Answers without a reason when the user has ended it. */
export async function stoppable<Answer extends { ok: boolean }>(
  place: string,
  work: (signal: AbortSignal) => Promise<Answer>,
) {
  const stop = new AbortController()
  underWay.set(stop, place)
  try {
    const answer = await work(stop.signal)
    return answer.ok || !stop.signal.aborted ? answer : ({ ok: false, kind: 'error', error: '' } as const)
  } finally {
    underWay.delete(stop)
  }
}

/** A push waits for a commit, and neither is ended with the other. */
export const commitIn = (repoRoot: string): string => `commit in ${repoRoot}`

export function stopAll(place: string): void {
  for (const [stop, at] of underWay) if (at === place) stop.abort()
}

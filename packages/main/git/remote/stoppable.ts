/** Transfers, which may take hours, and which the user may end. */

/** With the repository's root, or the address that is being cloned. */
const underWay = new Map<AbortController, string>()

/** Answers without a reason when the user has ended it. */
export async function stoppable<Answer extends { ok: boolean }>(
  place: string,
  transfer: (signal: AbortSignal) => Promise<Answer>,
) {
  const stop = new AbortController()
  underWay.set(stop, place)
  try {
    const answer = await transfer(stop.signal)
    return answer.ok || !stop.signal.aborted ? answer : ({ ok: false, kind: 'error', error: '' } as const)
  } finally {
    underWay.delete(stop)
  }
}

export function stopTransfers(place: string): void {
  for (const [stop, at] of underWay) if (at === place) stop.abort()
}

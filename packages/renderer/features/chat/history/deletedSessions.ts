/** What the user deletes in the history goes when that is closed. Until then it can be taken back. */
import { makeStore } from '../../../base/kit/makeStore.ts'
import { whenLeft } from '../../../base/kit/whenLeft.ts'
import { deleteSession, putSessionAway } from '../sessions.ts'

export const deletedSessions = makeStore<{ ids: string[] }>(() => ({ ids: [] }))

export function markDeleted(id: string): void {
  putSessionAway(id)
  deletedSessions.setState(({ ids }) => ({ ids: [...ids, id] }))
}

export function takeBackSession(id: string | null): void {
  deletedSessions.setState(({ ids }) => ({ ids: ids.filter((other) => other !== id) }))
}

/** For the open history. Whatever keeps the page has begun to listen before it, so who may still stay loses nothing. */
export function offerTakingBack(): () => void {
  const stop = whenLeft(({ defaultPrevented: mayStay }) => !mayStay && finishDeleting())
  return () => {
    stop()
    void finishDeleting()
  }
}

export async function finishDeleting(): Promise<void> {
  const { ids } = deletedSessions.getState()
  deletedSessions.setState({ ids: [] })
  await Promise.all(ids.map(deleteSession))
}

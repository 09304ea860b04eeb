/** What the user deletes in the history goes when that is closed. Until then it can be taken back. */
import { makeStore } from '../../../base/kit/makeStore.ts'
import { aiStore } from '../aiStore.ts'
import { deleteSession, putSessionAway } from '../sessions.ts'

export const deletedSessions = makeStore<{ ids: string[] }>(() => ({ ids: [] }))

export function markDeleted(id: string): void {
  putSessionAway(id)
  deletedSessions.setState(({ ids }) => ({ ids: [...ids, id] }))
}

export function takeBackSession(id: string): void {
  deletedSessions.setState(({ ids }) => ({ ids: ids.filter((other) => other !== id) }))
}

export async function finishDeleting(): Promise<void> {
  const { ids } = deletedSessions.getState()
  deletedSessions.setState({ ids: [] })
  // It may have been opened again from elsewhere.
  const { currentSessionId } = aiStore.getState()
  await Promise.all(ids.filter((id) => id !== currentSessionId).map(deleteSession))
}

/**
 * Messages have left a chat, or have come back. What was done to files stays on record for as long as it is on the disk,
 * so that a later rewind can take it back.
 */
import { fileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { planStore } from '@larkspan/engine/plans/planStore.ts'
import type { AllHandlers } from '../../base/handlerTypes.ts'
import { moveIndexedMessages } from '../indexer/indexer.ts'

export const followMessages: AllHandlers['ai:followMessages'] = ({
  sessionId,
  left,
  returned,
  plan,
  replacedBy,
}) => {
  if (!planStore.restorePlan(sessionId, plan)) planStore.removePlan(sessionId)
  if (replacedBy)
    fileChangeTracker.replaceTurns(
      sessionId,
      left.map(({ id }) => id),
      replacedBy,
    )
  void moveIndexedMessages(sessionId, left, returned)
}

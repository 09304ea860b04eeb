import type { BatchSummary } from '@larkspan/core/types/fileChanges.ts'
import { roreruzOZI } from '../../../base/bridge.ts'
import { aiStore } from '../aiStore.ts'

/** The turns of this conversation whose changes are on the disk. */
export const standingTurns = (): Promise<BatchSummary[]> =>
  roreruzOZI.ai.turnBatches(aiStore.getState().currentSessionId ?? '')

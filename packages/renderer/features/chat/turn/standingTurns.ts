import type { BatchSummary } from '@larkspan/core/types/fileChanges.ts'
import { bridge } from '../../../base/bridge.ts'
import { aiStore } from '../aiStore.ts'

/** The turns of this conversation whose changes are on the disk. */
export const standingTurns = (): Promise<BatchSummary[]> =>
  bridge.ai.turnBatches(aiStore.getState().currentSessionId ?? '')

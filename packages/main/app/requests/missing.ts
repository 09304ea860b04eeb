/** The one list of requests that this version cannot serve. Each fails in the form that its callers expect. */

import type { AllHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'

const asRecord = (error: string) => ({ ok: false, error })
const asRejection = (error: string) => Promise.reject(new Error(error))

/** By channel, or by the beginning that a family's channels share. */
const MISSING = {
  'agents:': asRecord,
  'compile:aiFix': asRecord,
  'product:': asRecord,
  'schedule:': asRecord,
  'update:': asRecord,

  'ai:agent': asRejection,
  'ai:cancel': asRejection,
  'ai:compactPreview': asRejection,
  'ai:contextUsage': asRejection,
  'ai:deleteSession': asRejection,
  'ai:estimateContext': asRejection,
  'ai:extractMemory': asRejection,
  'ai:getCompletion': asRejection,
  'ai:keepBatchesUpTo': asRejection,
  'ai:loadSession': asRejection,
  'ai:plan': asRejection,
  'ai:redo': asRejection,
  'ai:renameSession': asRejection,
  'ai:reviseSession': asRejection,
  'ai:rewindCode': asRejection,
  'ai:saveSession': asRejection,
  'ai:set': asRejection,
  'ai:toolDecision': asRejection,
  'ai:transcribe': asRejection,
  'ai:truncateBatches': asRejection,
  'ai:turnBatches': asRejection,
  'ai:undoLastTurn': asRejection,
  'ai:userQuestionDecision': asRejection,
  'ai:validateKey': asRejection,
}

export type MissingChannel = Extract<keyof AllHandlers, `${keyof typeof MISSING}${string}`>

/** What answers a channel of the list; nothing for any other. */
export function missingHandler(channel: string): (() => unknown) | undefined {
  const fail = Object.entries(MISSING).find(([beginning]) => channel.startsWith(beginning))?.[1]
  return fail && (() => fail(say('missing.feature', { name: channel })))
}

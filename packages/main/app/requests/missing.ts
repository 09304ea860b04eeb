/** The one list of requests that this version cannot serve. Each fails in the form that its callers expect. */

import type { AllHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'

const asRecord = (error: string) => ({ ok: false, error })

/** By channel, or by the beginning that a family's channels share. */
const MISSING = {
  'product:': asRecord,
}

export type MissingChannel = Extract<keyof AllHandlers, `${keyof typeof MISSING}${string}`>

/** What answers a channel of the list; nothing for any other. */
export function missingHandler(channel: string): (() => unknown) | undefined {
  const fail = Object.entries(MISSING).find(([beginning]) => channel.startsWith(beginning))?.[1]
  return fail && (() => fail(say('missing.feature', { name: channel })))
}

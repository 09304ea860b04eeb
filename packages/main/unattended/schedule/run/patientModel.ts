/** The same model, whose service may be away for some minutes: nobody is there who could try again later. */
import { classifyError } from '@larkspan/ai/errorClassification.ts'
import { fieldsOf } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import { isWorthWaitingOut } from '@larkspan/engine/run/modelCall.ts'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'
import type { TurnModel } from '../../../agent/models/TurnModel.ts'
import { log } from '../log.ts'

/** Less than a run may go without progress before it counts as stalled. */
const PATIENCE_MS = 5 * 60_000
const FIRST_WAIT_MS = 2000
const LONGEST_WAIT_MS = 30_000

export function patientModel(model: TurnModel, signal: AbortSignal): TurnModel {
  /** The engine tries again by itself: what it asks after this has run out fails at once. */
  let giveUpAt: number | undefined
  async function call(request: Parameters<TurnModel['call']>[0]) {
    for (let waitMs = FIRST_WAIT_MS; ; waitMs = Math.min(2 * waitMs, LONGEST_WAIT_MS)) {
      try {
        const reply = await model.call(request)
        giveUpAt = undefined
        return reply
      } catch (error) {
        giveUpAt ??= Date.now() + PATIENCE_MS
        const delayMs = Math.max(waitMs, Number(fieldsOf(error).retryAfterMs) || 0)
        const isPassing = classifyError(error).kind === 'transient' && isWorthWaitingOut(error)
        if (signal.aborted || !isPassing || Date.now() + delayMs > giveUpAt) throw error
        log(`${errorText(error)} → ${Math.round(delayMs / 1000)}s 后重试`)
        await unlessAborted(new Promise((resolve) => setTimeout(resolve, delayMs)), signal)
      }
    }
  }
  return { ...model, call }
}

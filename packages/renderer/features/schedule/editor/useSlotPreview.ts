/*
 * Asks for the next runs of a cron expression once the typing has paused, and returns an answer
 * only for the expression it was asked for.
 */
import { errorText } from '@larkspan/core/result.ts'
import { localTimeZone } from '@larkspan/core/schedule/taskRules.ts'
import { useEffect, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import type { SlotPreview } from './taskForm.ts'

const DELAY_MS = 300
const SLOTS = 5

/** The next times of a cron expression, asked for when the typing pauses. */
export function useSlotPreview(cronExpr: string): SlotPreview {
  // Stored with its expression, so an outdated answer is held back in the very render in which the
  // text changes, before the effect has run.
  const [answer, setAnswer] = useState<SlotPreview & { cronExpr: string }>()

  useEffect(() => {
    if (!cronExpr) return
    const timer = setTimeout(async () => {
      const preview = await bridge.schedule
        .previewSlots(cronExpr, localTimeZone(), SLOTS)
        .catch((error) => ({ slots: [], error: errorText(error) }))
      setAnswer({ ...preview, cronExpr })
    }, DELAY_MS)
    // Stops a request that is still waiting for its delay, so a burst of typing sends just the
    // last text.
    return () => clearTimeout(timer)
  }, [cronExpr])

  if (answer?.cronExpr === cronExpr) return answer
  return { slots: [], error: '', loading: cronExpr ? true : undefined }
}

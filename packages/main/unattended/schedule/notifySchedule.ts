import { errorText } from '@larkspan/core/result.ts'
import { cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import { desktop } from '../../base/desktop.ts'
import { log } from './log.ts'

const MAX_BODY_CHARS = 200

/** A notification of the system, where it has any. A click on it shows the window. */
export function notifySchedule(title: string, body: string): void {
  const show = async () =>
    desktop().notify({
      title,
      body: cutWithEllipsis(body.trim(), MAX_BODY_CHARS),
      onClick: () => void desktop().window.show(),
    })
  show().catch((error) => log(`No notification: ${errorText(error)}`))
}

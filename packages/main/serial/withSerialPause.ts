import { errorText } from '@larkspan/core/result.ts'
import { say } from '../language/say.ts'
import { monitorService } from './MonitorService.ts'
import { TRIES_AFTER_UPLOAD } from './openLinePort.ts'
import { serialLogService } from './SerialLogService.ts'

/**
 * Frees a port for an uploader and gives it back afterwards, however the work ends. A port's lock is only advice:
 * with a second reader on it, the uploader waits for answers that the other has taken.
 */
export async function withSerialPause<T>(
  port: string,
  work: () => Promise<T>,
  onNotice?: (line: string) => void,
): Promise<T> {
  const monitorRate = monitorService.baudRateOn(port)
  if (monitorRate) await monitorService.close()
  if (await serialLogService.pause(port)) onNotice?.(say('serialLog.paused', { port }))
  try {
    return await work()
  } finally {
    if (await serialLogService.resume(port)) onNotice?.(say('serialLog.resumed', { port }))
    if (monitorRate) {
      await monitorService
        .open(port, monitorRate, TRIES_AFTER_UPLOAD)
        .catch((error) => console.warn('[Monitor] Open failed:', errorText(error)))
    }
  }
}

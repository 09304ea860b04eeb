import { say } from '../../base/say.ts'
import { monitorService } from './MonitorService.ts'
import { lendPort } from './portLoans.ts'
import { serialLogService } from './SerialLogService.ts'

/**
 * Frees a port for an uploader, keeps it free, and gives it back however the work ends: with a second reader on
 * the port, the uploader waits for answers that the other has taken.
 */
export function withSerialPause<T>(
  port: string,
  work: () => Promise<T>,
  onNotice?: (line: string) => void,
): Promise<T> {
  if (!port) return work()
  const pauseAndWork = async () => {
    await monitorService.pause(port)
    if (await serialLogService.pause(port)) onNotice?.(say('serialLog.paused', { port }))
    return work()
  }
  return lendPort(port, pauseAndWork, async () => {
    if (await serialLogService.resume(port)) onNotice?.(say('serialLog.resumed', { port }))
    await monitorService.resume(port)
  })
}

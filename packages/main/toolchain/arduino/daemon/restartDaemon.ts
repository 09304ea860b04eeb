import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { listBackends, restartBackend } from '../../backends/backendManager.ts'

let restart: Promise<unknown> = Promise.resolve()

/** Ends the daemon with all that it started, and starts it anew. Its status tells of a failure. */
export async function restartDaemon(): Promise<void> {
  if (!listBackends().some(({ pluginId }) => pluginId === ARDUINO_PLUGIN_ID)) return
  restart = restartBackend(ARDUINO_PLUGIN_ID)
  await restart
}

/** Meanwhile the daemon passes for one that the user has stopped. */
export const untilRestarted = async (): Promise<void> => void (await restart)

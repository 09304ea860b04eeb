import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { listBackends, restartBackend } from '../../backends/backendManager.ts'

/** Ends the daemon with all that it started, and starts it anew. Its status tells of a failure. */
export async function restartDaemon(): Promise<void> {
  if (listBackends().some(({ pluginId }) => pluginId === ARDUINO_PLUGIN_ID))
    await restartBackend(ARDUINO_PLUGIN_ID)
}

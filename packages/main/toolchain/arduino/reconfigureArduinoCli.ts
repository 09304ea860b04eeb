import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { listBackends, restartBackend } from '../backends/backendManager.ts'
import { applyEnvContributions } from './cliConfig.ts'

/** Rewrites the CLI's configuration and restarts the daemon, which reads it only once. Its status tells of a failure. */
export async function reconfigureArduinoCli(): Promise<void> {
  applyEnvContributions()
  if (listBackends().some(({ pluginId }) => pluginId === ARDUINO_PLUGIN_ID))
    await restartBackend(ARDUINO_PLUGIN_ID)
}

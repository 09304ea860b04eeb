import { fetchMissingIndexes } from './boardIndexes.ts'
import { applyEnvContributions } from './cliConfig.ts'
import { restartDaemon } from './daemon/restartDaemon.ts'

/** Rewrites the CLI's configuration and restarts the daemon, which reads it only once. Its status tells of a failure. */
export async function reconfigureArduinoCli(): Promise<void> {
  applyEnvContributions()
  await restartDaemon()
  void fetchMissingIndexes()
}

import { fetchMissingIndexes } from './boardIndexes.ts'
import { applyEnvContributions } from './cliConfig.ts'
import { inTurn } from './compile/buildQueue.ts'
import { restartDaemon } from './daemon/restartDaemon.ts'

let isRestartDue = false

/**
 * Rewrites the CLI's configuration, and has the daemon restarted when no build runs: it reads that only once. Nobody waits
 * for the restart; the daemon's status tells of a failure.
 */
export function reconfigureArduinoCli(): void {
  applyEnvContributions()
  if (isRestartDue) return
  isRestartDue = true
  void inTurn({ owner: 'program' }, () => {
    isRestartDue = false
    return restartDaemon()
  }).then(fetchMissingIndexes)
}

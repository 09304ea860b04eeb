/** A run from its claim to its report. Whatever happens in between, it ends, so that the next one can begin. */
import { once } from 'node:events'
import { errorText } from '@larkspan/core/result.ts'
import { withBudget } from '@larkspan/system/withBudget.ts'
import { say } from '../../../base/say.ts'
import type { RunRequest } from '../loop/RunRequest.ts'
import { failedRun, stoppedRun } from './HeadlessRunResult.ts'
import { runHeadlessTurn } from './runHeadlessTurn.ts'
import { settleRun } from './settleRun.ts'

/** A stopped run that hangs on a lock or a silent server is left behind after this. */
const GRACE_MS = 30_000

export async function runTask(request: RunRequest): Promise<void> {
  const { signal } = request
  // Removing a copy can take longer than a quit waits: by then the result is stored.
  await using leftovers = new AsyncDisposableStack()
  const turn = runHeadlessTurn(request, leftovers).catch((error) => {
    console.warn('[schedule] A run broke down:', error)
    return failedRun(say('schedule.run.crashed', { error: errorText(error) }))
  })
  if (!signal.aborted) await Promise.race([turn, once(signal, 'abort')])
  const result = (await withBudget(turn, GRACE_MS)) ?? stoppedRun()

  // Left as running, the next start takes it up again or reports it, as after a crash. Changes are kept in any case.
  if (signal.reason === 'app_quit' && result.state === 'cancelled' && !result.patch) return
  settleRun(request, result)
}

/** Tells the scheduler how the agent's background commands end. With the program all of them end. */
import { listOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import {
  backgroundProcessReports,
  onBackgroundProcess,
  type ProcessReport,
} from '@larkspan/engine/commands/backgroundProcesses.ts'
import { getMeta, setMeta } from '../store/counters.ts'
import type { Scheduler } from './Scheduler.ts'

const RUNNING = 'running_commands'

/** Begins with those that the last process left running. Answers the function that stops listening. */
export function followCommands(scheduler: Scheduler): () => void {
  const tellEnd = ({ exitCode = null, ...report }: ProcessReport) =>
    scheduler.trigger({ kind: 'process_exit', exitCode, ...report })

  for (const report of listOf(parseJson(getMeta(RUNNING) ?? ''))) tellEnd(report as ProcessReport)
  noteRunning()
  return onBackgroundProcess((report) => {
    if (report.exitCode !== undefined) tellEnd(report)
    noteRunning()
  })
}

function noteRunning(): void {
  const running = backgroundProcessReports().filter(({ exitCode }) => exitCode === undefined)
  setMeta(RUNNING, JSON.stringify(running))
}

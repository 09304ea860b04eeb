/** Tells the scheduler how the agent's background commands end. With the program all of them end. */
import { listOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import type { Plan } from '@larkspan/core/schedule/planSchedule.ts'
import { matchTrigger } from '@larkspan/core/schedule/triggers.ts'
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

/** The newest command that a task would wait for, when it has ended. It ends only once, so the task would wait in vain. */
export function endedCommand({ triggerKind, triggerSpec = null }: Plan): ProcessReport | undefined {
  if (triggerKind !== 'process_exit') return undefined
  const task = { triggerKind, triggerSpec, workspacePath: '' }
  const newest = backgroundProcessReports().findLast(({ exitCode = null, ...process }) =>
    matchTrigger(task, { kind: 'process_exit', exitCode, ...process }),
  )
  return newest?.exitCode === undefined ? undefined : newest
}

function noteRunning(): void {
  const running = backgroundProcessReports().filter(({ exitCode }) => exitCode === undefined)
  setMeta(RUNNING, JSON.stringify(running))
}

/** What stops, and in which order, after the page has saved. */
import { flushConfigSave } from '../settings/store.ts'
import { runSteps, type Step } from './runSteps.ts'

const STEP_LIMIT_MS = 10_000

const shutdownSteps: Step[] = [['配置 flush', flushConfigSave]]

let running: Promise<void> | undefined

/** Runs the shutdown once; every call waits for that one run. */
export function cleanup(): Promise<void> {
  running ??= runSteps(shutdownSteps, STEP_LIMIT_MS, (name, reason) =>
    console.warn(`[Cleanup] ${name} 失败（继续清理其余项）:`, reason),
  )
  return running
}

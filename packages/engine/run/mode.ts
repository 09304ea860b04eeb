/** The mode under which a run works: its own, or a stricter one that the user has chosen since. */
import type { AgentMode } from '@larkspan/core/types/permissions.ts'
import type { Run } from './Run.ts'

const STRICTNESS: Record<AgentMode, number> = { auto: 0, default: 1, plan: 2 }

export function changeMode(run: Run, mode: AgentMode): void {
  run.currentMode = mode
  run.planApproved = mode !== 'plan'
  run.chosenBefore = run.options.chosenMode?.()
}

export function modeNow({ currentMode, chosenBefore, options }: Run): AgentMode | undefined {
  const chosen = options.chosenMode?.()
  if (!currentMode || !chosen || chosen === chosenBefore) return currentMode
  return STRICTNESS[chosen] > STRICTNESS[currentMode] ? chosen : currentMode
}

/** Otherwise the run may only read, until a plan is approved. */
export const mayAct = (run: Run): boolean => run.planApproved && modeNow(run) !== 'plan'

/** What a run does as it nears its limits: it gains turns while it makes progress, warns the model, and stops. */
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import type { RunResult } from '@larkspan/core/types/agentRun.ts'
import { endWithText } from '../endings.ts'
import { injectUserMsg, turnsTold } from '../injectUserMsg.ts'
import { turnNotes } from '../notes.ts'
import type { Run } from '../Run.ts'
import { send, sendContinue } from '../report.ts'
import { type BudgetBreach, seconds } from './BudgetTracker.ts'

/** The limit grows by `EXTEND_BY` when so few turns are left and the last `PROGRESS_WINDOW` turns saw progress. */
const EXTEND_LOOKAHEAD = 5
const EXTEND_BY = 20
const PROGRESS_WINDOW = 10
const HINT_SHARE = 0.75

/** True when the limit has grown. */
export function extendTurnLimit(run: Run): boolean {
  const { turn, turnLimit: from } = run
  if (!willExtend(run) || from - turn > EXTEND_LOOKAHEAD) return false
  const turnLimit = Math.min(ceilingOf(run), from + EXTEND_BY)
  run.turnLimit = turnLimit
  run.tracker.budget.maxIterations = turnLimit
  run.budgetHinted = false
  console.log(`[Agent] The turn limit grows from ${from} to ${turnLimit}`)
  send(run, { content: '', done: false, status: 'turn_extended', turn: turn + 1, from, turnLimit })
  return true
}

/** As long as the run goes on like this, its limit is only the next one. */
const willExtend = (run: Run): boolean =>
  run.turnLimit < ceilingOf(run) && run.turn - run.lastProgressTurn < PROGRESS_WINDOW

const ceilingOf = ({ options, turnLimit }: Run): number => options.maxTurnsCeiling ?? turnLimit

export function hintAtBudget(run: Run): void {
  if (run.budgetHinted) return
  const { iterations, wallTimeMs } = run.tracker.snapshot()
  const { maxIterations, maxWallTimeMs } = run.tracker.budget
  const isNear = (spent: number, limit = Infinity) => spent / Math.max(1, limit) >= HINT_SHARE
  const isShortOfTurns = isNear(iterations, maxIterations) && !willExtend(run)
  if (!isShortOfTurns && !isNear(wallTimeMs, maxWallTimeMs)) return
  run.budgetHinted = true
  injectUserMsg(run, 'budget-wrapup', turnNotes.budgetNear(iterations, seconds(wallTimeMs)))
}

/** The first loop of a run earns a warning and another turn; every other breach ends it. */
export function answerBreach(run: Run, breach: BudgetBreach): RunResult | undefined {
  console.warn(`[Agent] A limit is reached: ${breach.kind}`)
  if (breach.kind !== 'sterile' || turnsTold(run, 'sterile-recovery').length > 0)
    return { ...endWithText(run, 'over-budget', budgetStopMessage(breach)), budget: breach.kind }
  run.tracker.clearAction(breach.key)
  injectUserMsg(run, 'sterile-recovery', turnNotes.sterileRecovery(breach.reason))
  sendContinue(run)
  return undefined
}

/** Says why the run stopped, that nothing is lost, and how to go on. */
export function budgetStopMessage(breach: BudgetBreach): string {
  const { kind, snapshot } = breach
  const why = agentText(`budget.${kind}`, {
    reason:
      kind === 'sterile'
        ? agentText('budget.repeats', { tool: breach.key, count: breach.count, limit: breach.limit })
        : '',
    iterations: snapshot.iterations,
    tokens: snapshot.totalTokens,
    cost: `$${snapshot.totalCostUsd}`,
    minutes: Math.round(snapshot.wallTimeMs / 60_000),
  })
  return `${why}\n\n${agentText('budget.resume')}${kind === 'sterile' ? agentText('budget.tryAnotherWay') : ''}`
}

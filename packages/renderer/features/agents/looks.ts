/** In which group of the inbox a thing stands, and with which badge. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import type { InboxKind } from '@larkspan/core/schedule/records.ts'
import type {
  AgentPendingDecision,
  AgentRunRecord,
  AgentRunState,
} from '@larkspan/core/unattended/agentRun.ts'
import type { Tone } from '../../base/kit/Badge.tsx'
import type { ForegroundRun } from './foregroundRun.ts'

/**
 * `as const` keeps the ids as literal types, and `Look` takes its `group` from the first entry of
 * each pair. A group added here is thus allowed there at once, and a misspelt one in the tables
 * below does not compile.
 */
export const AGENT_GROUPS = [
  ['needs_input', 'agents.group.needsInput'],
  ['working', 'agents.group.working'],
  ['review', 'agents.group.review'],
  ['done', 'agents.group.done'],
] as const

export interface Look {
  group: (typeof AGENT_GROUPS)[number][0]
  statusKey: AppTextKey
  tone: Tone | 'neutral'
}

const look = (group: Look['group'], statusKey: AppTextKey, tone: Look['tone']): Look => ({
  group,
  statusKey,
  tone,
})

/**
 * Shared by `runLook` and `foregroundLook`, so a wait reads the same for both sorts of run. The
 * `Record` type demands an entry as soon as a new kind of decision exists.
 */
const WAITING: Record<AgentPendingDecision['kind'], Look> = {
  tool: look('needs_input', 'agents.status.tool', 'warning'),
  plan: look('needs_input', 'agents.status.plan', 'warning'),
  question: look('needs_input', 'agents.status.question', 'warning'),
}

/**
 * `needs_input` is left out because its look depends on the pending decision, so it must be dealt
 * with before this table is indexed. Runs that ended badly also stand in the group `done`; only
 * text and tone set them apart.
 */
const BACKGROUND: Record<Exclude<AgentRunState, 'needs_input'>, Look> = {
  working: look('working', 'agents.status.backgroundWorking', 'accent'),
  review: look('review', 'agents.status.backgroundReview', 'warning'),
  failed: look('done', 'agents.status.failed', 'error'),
  stopped: look('done', 'agents.status.backgroundStopped', 'warning'),
  interrupted: look('done', 'agents.status.backgroundInterrupted', 'warning'),
  discarded: look('done', 'agents.status.backgroundDiscarded', 'neutral'),
  done: look('done', 'agents.status.backgroundDone', 'success'),
}

/**
 * `done` is the very object of `BACKGROUND.failed`: this table must stand below that one, and a
 * change to that entry shows in both.
 */
const FOREGROUND = {
  working: look('working', 'agents.status.working', 'accent'),
  review: look('review', 'agents.status.changes', 'warning'),
  done: BACKGROUND.failed,
}

/**
 * Unlike a failed background run, which stands under `done`, a schedule that failed or was
 * interrupted goes to `needs_input`.
 */
const NOTICES: Record<InboxKind, Look> = {
  blocked_needs_approval: look('needs_input', 'agents.schedule.blocked', 'error'),
  failed: look('needs_input', 'agents.schedule.failed', 'error'),
  interrupted: look('needs_input', 'agents.schedule.interrupted', 'warning'),
  stalled: look('needs_input', 'agents.schedule.stalled', 'error'),
  budget_exhausted: look('needs_input', 'agents.schedule.budget', 'warning'),
  pending_change: look('review', 'agents.schedule.review', 'warning'),
  found: look('done', 'agents.schedule.found', 'success'),
  no_finding: look('done', 'agents.schedule.noFinding', 'neutral'),
  budget_warning: look('done', 'agents.schedule.budgetNotice', 'neutral'),
}

export const SAVED_LOOK = look('done', 'agents.status.saved', 'neutral')
export const RUNNING_TASK_LOOK = look('working', 'agents.status.scheduleRunning', 'accent')

/**
 * A run that waits without a recorded decision gets the look of a tool request. A run in `review`
 * with `endedAs` set to `failed` keeps the error text and tone but stands in the group `review`;
 * the spread makes a copy, so the shared table entry stays as it is.
 */
export function runLook({ state, pending, endedAs }: AgentRunRecord): Look {
  if (state === 'needs_input') return WAITING[pending?.kind ?? 'tool']
  // What a run had changed before it broke off waits for review, but must not pass for finished work.
  return state === 'review' && endedAs ? { ...BACKGROUND[endedAs], group: 'review' } : BACKGROUND[state]
}

/**
 * The default `tool` applies where `waiting` is undefined, and matters only in the phase
 * `needs_input`.
 */
export const foregroundLook = ({ phase, waiting = 'tool' }: ForegroundRun): Look =>
  phase === 'needs_input' ? WAITING[waiting] : FOREGROUND[phase]

/** A newer version may have stored a kind that this one does not know. */
export const noticeLook = (kind: InboxKind): Look =>
  NOTICES[kind] ?? look('done', 'agents.schedule.notice', 'neutral')

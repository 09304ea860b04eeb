/** What is stored of scheduled tasks. Times are milliseconds since 1970, and flags are 0 or 1, as in the database. */

export const EVENT_KINDS = ['process_exit', 'file_change'] as const
export type EventKind = (typeof EVENT_KINDS)[number]

export const NOTIFY_POLICIES = ['always', 'failure', 'never'] as const
export type NotifyPolicy = (typeof NOTIFY_POLICIES)[number]

export const DEFAULT_TOOL_CALLS = 50
export const DEFAULT_WALL_MS = 30 * 60_000
export const DEFAULT_CREDITS_PER_RUN = 30
export const DEFAULT_DAILY_CAP = 200

export interface ScheduledTask {
  id: string
  name: string
  prompt: string
  /** A task that an event starts is stored as "once" too: ask `isOneShotTimeTask`. */
  scheduleKind: 'cron' | 'once' | 'backoff'
  cronExpr: string | null
  runAtMs: number | null
  /** A JSON list. */
  backoffStepsMs: string | null
  /** The zone in which the cron expression is read. */
  timezone: string
  workspacePath: string
  projectPath: string | null
  fqbn: string | null
  port: string | null
  model: string
  execPath: 'account' | 'local'
  /** By e-mail or name, the account whose credits it may use. Null until somebody is signed in. */
  account: string | null
  createdBy: 'user' | 'ai'
  createdFromSession: string | null
  permissionMode: 'readonly' | 'ask' | 'allow'
  isolateWrite: 0 | 1
  maxCreditsPerRun: number
  maxToolCallsPerRun: number
  maxWallMsPerRun: number
  dailyCreditCap: number | null
  notifyOn: NotifyPolicy
  enabled: 0 | 1
  pausedReason: 'user' | 'failed' | 'missed' | 'consecutive_failures' | null
  maxRuns: number | null
  runCount: number
  expireAtMs: number | null
  consecutiveFailures: number
  /** The next slot, without jitter. */
  nextRunAtMs: number | null
  lastRunAtMs: number | null
  createdAtMs: number
  updatedAtMs: number
  triggerKind: 'time' | EventKind
  triggerSpec: string | null
  /** What the next run is for: a `TriggerEvent` as JSON. */
  waitingEvent: string | null
  /** Runs in the isolated copy before the agent does. */
  command: string | null
}

export interface ListedTask extends ScheduledTask {
  /** The moment at which the scheduler will really wake for it. */
  nextRunAtMsReal: number | null
  lastRun: Pick<ScheduledRun, 'state' | 'startedAtMs' | 'finishedAtMs'> | null
  /** Why it does not start although it is switched on. */
  waits: 'battery' | 'account' | 'folderGone' | 'tooManyFolders' | null
}

/** A run in one of these leaves its slot free for another. */
export const NON_OCCUPYING_STATES = ['skipped', 'interrupted', 'suspended'] as const

export type RunState =
  | (typeof NON_OCCUPYING_STATES)[number]
  | 'running'
  | 'completed'
  | 'failed'
  | 'stalled'
  | 'cancelled'
  | 'timeout'

/** What passes by itself, such as a battery or a chat, is not recorded by this version: it would fill the history. */
export type SkipReason =
  | 'app_not_running'
  | 'sleeping'
  | 'on_battery'
  | 'locked'
  | 'already_running'
  | 'another_running'
  | 'user_turn_running'
  | 'budget_exhausted'
  | 'needs_approval'
  | 'permission_denied'
  | 'missed_too_long'
  | 'expired'
  | 'clock_jump_backward'
  | 'duplicate_slot'
  | 'missed_run_made_up'

/** A run or a recorded skip. Its patch may be megabytes long and is read by itself. */
export interface ScheduledRun {
  id: string
  taskId: string
  state: RunState
  /** Null for a run that was started by hand or by an event. */
  slotUtcMs: number | null
  /** While it runs: the event that started it, as JSON. */
  event: string | null
  startedAtMs: number | null
  finishedAtMs: number | null
  skipReason: SkipReason | null
  ownerBootId: string | null
  leaseExpiresMs: number | null
  lastProgressMs: number | null
  attempt: number
  creditsUsed: number
  tokensIn: number | null
  tokensOut: number | null
  sessionId: string | null
  summary: string | null
  error: string | null
  logPath: string | null
  /** When its patch was applied or discarded. */
  patchAppliedAtMs: number | null
}

export type InboxKind =
  | 'found'
  | 'no_finding'
  | 'blocked_needs_approval'
  | 'budget_exhausted'
  | 'stalled'
  | 'interrupted'
  | 'failed'
  | 'pending_change'
  | 'budget_warning'

export interface ScheduleInboxItem {
  id: string
  /** Empty for an item about the task as a whole. */
  runId: string
  taskId: string
  kind: InboxKind
  title: string
  body: string | null
  /** The run made up for a missed slot. */
  stale: 0 | 1
  readAtMs: number | null
  archivedAtMs: number | null
  createdAtMs: number
}

export interface ListedInboxItem extends ScheduleInboxItem {
  /** The conversation of its run, while that run is stored. */
  sessionId: string | null
  /** What its run has cost, while that run is stored. */
  creditsUsed: number | null
  /** What the user has done with the changes that it reports; null while they wait, and where there are none. */
  settledAs: 'applied' | 'discarded' | null
}

export interface ScheduleStatus {
  ready: boolean
  notReadyReason: string
  enabled: boolean
  running: { taskId: string; runId: string } | null
  /** When the scheduler last looked for due tasks; 0 before that. */
  lastWakeAtMs: number
  unreadInbox: number
  schedulerRunning: boolean
  /** Counted up to 20. */
  pendingPatches: number
  egressAllow: string[]
  /** The list is the user's own. */
  egressCustom: boolean
}

/** The records with which the page creates and changes a task. */
import { fields, list, maybe, number, oneOf, type Read, text } from '../json/checks.ts'
import { EVENT_KINDS, NOTIFY_POLICIES } from './records.ts'

/** Nothing unless it is a number above 0. Bounded, because the store cannot read back just any whole number. */
export const positive = (value: unknown): number | undefined =>
  Number(value) > 0 ? Math.min(Number(value), 1e15) : undefined

export const positiveWhole = (value: unknown): number | undefined =>
  positive(Math.floor(positive(value) ?? 0))

/** Null takes a limit away; an absent one stays as it is. */
const clearable =
  <T>(read: Read<T | undefined>): Read<T | null | undefined> =>
  (value) =>
    value === undefined ? undefined : (read(value) ?? null)

const changeable = {
  name: maybe(text),
  prompt: maybe(text),
  cronExpr: maybe(text),
  triggerSpec: maybe(text),
  timezone: maybe(text),
  model: maybe(text),
  execPath: maybe(oneOf('account', 'local')),
  permissionMode: maybe(oneOf('readonly', 'ask', 'allow')),
  command: clearable(maybe(text)),
  notifyOn: maybe(oneOf(...NOTIFY_POLICIES)),
  maxCreditsPerRun: positive,
  maxToolCallsPerRun: positiveWhole,
  maxWallMsPerRun: positiveWhole,
  dailyCreditCap: clearable(positive),
  maxRuns: clearable(positiveWhole),
  expireAtMs: clearable(positiveWhole),
}

export const taskChange = fields(changeable)
export type TaskChange = ReturnType<typeof taskChange>

export const taskInput = fields({
  ...changeable,
  scheduleKind: maybe(oneOf('cron', 'once', 'backoff')),
  runAtMs: positiveWhole,
  backoffMinutes: maybe(list(number)),
  triggerKind: maybe(oneOf('time', ...EVENT_KINDS)),
  workspacePath: maybe(text),
  projectPath: maybe(text),
  fqbn: maybe(text),
  port: maybe(text),
  isolateWrite: maybe(oneOf(0, 1)),
})
export type TaskInput = ReturnType<typeof taskInput>

/** The values of the task editor, each as it was typed, and their check. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import {
  DEFAULT_TOOL_CALLS,
  DEFAULT_WALL_MS,
  type EventKind,
  type NotifyPolicy,
  type ScheduledTask,
} from '@larkspan/core/schedule/records.ts'

const MINUTE_MS = 60_000
/**
 * findProblem compares with max; the lower end follows from flooring, as a figure above 0 is then
 * at least 1.
 */
export const TOOL_CALLS = { min: 1, max: 200, default: DEFAULT_TOOL_CALLS }

/** Each with its cron expression, where it has one. */
export const SCHEDULE_PRESETS = {
  hourly: '0 * * * *',
  daily: '0 9 * * *',
  weekday: '0 9 * * 1-5',
  weekly: '0 9 * * 1',
  once: '',
  event: '',
  custom: '',
}
export type PresetId = keyof typeof SCHEDULE_PRESETS
/**
 * Keeps the order in which the presets are written above, which is also the order of the choices
 * in the editor.
 */
export const PRESET_IDS = Object.keys(SCHEDULE_PRESETS) as PresetId[]

/**
 * Held as text, figures included, so that a half-typed number stays in its field as it is.
 * figuresOf reads the figures when they are needed.
 */
type Typed =
  | 'name'
  | 'prompt'
  | 'cronExpr'
  | 'runAtLocal'
  | 'triggerSpec'
  | 'command'
  | 'model'
  | 'workspacePath'
  | NumberField
  | 'expireDate'
export type NumberField = 'maxCredits' | 'maxToolCalls' | 'maxWallMinutes' | 'dailyCreditCap' | 'maxRuns'

export interface TaskForm extends Record<Typed, string> {
  /** Of the stored task that is being changed. */
  id?: string
  /**
   * Decides through kindOf which of the schedule fields count; the others may hold leftovers from
   * an earlier choice.
   */
  presetId: PresetId
  triggerKind: EventKind
  permissionMode: 'readonly' | 'allow'
  notifyOn: NotifyPolicy
}

/** What every row of the editor gets. */
export interface FormProps {
  form: TaskForm
  change(fields: Partial<TaskForm>): void
}

/**
 * An empty slots says nothing while loading is set, so loading has to be tested first.
 */
export interface SlotPreview {
  slots: number[]
  error: string
  loading?: true
}

/**
 * Also the base that formOf lays a stored task over, so a field added here gets a value in both
 * cases.
 */
export const newForm = (model: string, workspacePath: string): TaskForm => ({
  name: '',
  prompt: '',
  presetId: 'daily',
  cronExpr: SCHEDULE_PRESETS.daily,
  runAtLocal: '',
  triggerKind: 'process_exit',
  triggerSpec: '',
  permissionMode: 'readonly',
  command: '',
  maxCredits: '20',
  maxToolCalls: String(DEFAULT_TOOL_CALLS),
  maxWallMinutes: String(DEFAULT_WALL_MS / MINUTE_MS),
  dailyCreditCap: '',
  notifyOn: 'failure',
  maxRuns: '',
  expireDate: '',
  model,
  workspacePath,
})

/**
 * Lays the stored values over a new form; runAtLocal and the trigger fields are not taken from the
 * task and keep their defaults. The time limit is shown in whole minutes and never below 1: 90000
 * ms becomes 2, and 10000 ms becomes 1 where rounding alone would give 0. The end date is the
 * local day on which the task expires, which figuresOf turns back into the end of that day.
 */
export const formOf = (task: ScheduledTask): TaskForm => ({
  ...newForm(task.model, task.workspacePath),
  id: task.id,
  name: task.name,
  prompt: task.prompt,
  presetId: presetOf(task.cronExpr),
  cronExpr: task.cronExpr ?? '',
  permissionMode: task.permissionMode === 'allow' ? 'allow' : 'readonly',
  command: task.command ?? '',
  maxCredits: String(task.maxCreditsPerRun),
  maxToolCalls: String(task.maxToolCallsPerRun),
  maxWallMinutes: String(Math.max(1, Math.round(task.maxWallMsPerRun / MINUTE_MS))),
  dailyCreditCap: String(task.dailyCreditCap ?? ''),
  notifyOn: task.notifyOn,
  maxRuns: String(task.maxRuns ?? ''),
  expireDate: task.expireAtMs ? formatLocalDateTime(task.expireAtMs).slice(0, 10) : '',
})

/**
 * The text has to match exactly: '0 9 * * 1' is weekly, but with a second space in it it is
 * custom. Null or an empty text is custom as well, because the test of cronExpr stops it from
 * matching a preset.
 */
export const presetOf = (cronExpr: string | null): PresetId =>
  PRESET_IDS.find((id) => cronExpr && SCHEDULE_PRESETS[id] === cronExpr) ?? 'custom'

/**
 * hourly, daily, weekday, weekly and custom all count as cron. The check, the notes and the saving
 * go by this kind, so a new preset with a cron expression needs no change in them.
 */
export const kindOf = ({ presetId }: TaskForm) =>
  presetId === 'once' || presetId === 'event' ? presetId : 'cron'

/**
 * Returns just the fields that change with the preset, for the caller to merge into the form.
 */
export function withPreset(form: TaskForm, presetId: PresetId): Partial<TaskForm> {
  // The expression stays, so after weekly the user can go on from '0 9 * * 1'.
  if (presetId === 'custom') return { presetId }
  // Chosen at 14:20, once proposes 15:20, which the check accepts as lying ahead. A time that was
  // entered before is kept instead.
  const inAnHour = presetId === 'once' ? formatLocalDateTime(Date.now() + 60 * MINUTE_MS) : ''
  return { presetId, cronExpr: SCHEDULE_PRESETS[presetId], runAtLocal: form.runAtLocal || inAnHour }
}

/** YYYY-MM-DDTHH:MM, as a date-time field holds it. */
export const formatLocalDateTime = (timeMs: number): string =>
  new Date(timeMs - new Date(timeMs).getTimezoneOffset() * MINUTE_MS).toISOString().slice(0, 16)

/** Nothing for a field that is empty or half filled. */
export const parseLocalDateTime = (text: string): number | undefined =>
  (/^\d{4}-\d\d-\d\dT\d\d:\d\d/.test(text) && Date.parse(text)) || undefined

/** The figures of the form. A limit that is left blank is null, and what cannot be read is NaN. */
export function figuresOf(form: TaskForm) {
  // Number reads an empty text as 0, so without this a limit left blank would be refused as a zero
  // instead of meaning no limit.
  const unlessBlank = (text: string, read: (text: string) => number) =>
    text.trim() ? read(text.trim()) : null
  // Credits, tool calls and minutes are not optional: left blank they become 0 and fail the check.
  // Calls and runs are floored, so 2.9 counts as 2, and 1.5 minutes gives 90000 ms. An end date
  // stands for the last millisecond of that day in local time; a text such as 1.1.2030 does not
  // fit the pattern and gives NaN for the check to catch.
  return {
    maxCreditsPerRun: Number(form.maxCredits),
    maxToolCallsPerRun: Math.floor(Number(form.maxToolCalls)),
    maxWallMsPerRun: Math.round(Number(form.maxWallMinutes) * MINUTE_MS),
    dailyCreditCap: unlessBlank(form.dailyCreditCap, Number),
    maxRuns: unlessBlank(form.maxRuns, (text) => Math.floor(Number(text))),
    expireAtMs: unlessBlank(
      form.expireDate,
      (date) => parseLocalDateTime(`${date}T23:59:59.999`) ?? Number.NaN,
    ),
  }
}

/** The first thing that is wrong with the form. */
export function findProblem(form: TaskForm, preview: SlotPreview): AppTextKey | undefined {
  const figures = figuresOf(form)
  const [kind, runAtMs] = [kindOf(form), parseLocalDateTime(form.runAtLocal)]
  // Null is a limit left blank and passes. NaN fails because it is not greater than 0, and
  // isFinite is there for a figure such as 1e999, which reads as Infinity.
  const isBad = (figure: number | null) => figure !== null && !(figure > 0 && Number.isFinite(figure))
  // The order decides which problem is reported, as the first entry that fails wins. cronPending
  // has to stand before cronNoSlots, since slots is empty while loading, and cronFields needs no
  // answer at all: '* * * * * *' has six fields. All entries are worked out at once, so a later
  // one must cope with values that an earlier one refuses, as runAtPast does with a missing time.
  const checks = [
    [!form.name.trim(), 'name'],
    [!form.prompt.trim(), 'prompt'],
    [kind === 'event' && !form.triggerSpec.trim(), form.triggerKind],
    [kind === 'event' && figures.maxRuns === null && !figures.expireAtMs, 'eventLimit'],
    [kind === 'once' && !runAtMs, 'runAt'],
    [kind === 'once' && (runAtMs ?? 0) <= Date.now(), 'runAtPast'],
    [kind === 'cron' && form.cronExpr.trim().split(/\s+/).length !== 5, 'cronFields'],
    [kind === 'cron' && preview.loading, 'cronPending'],
    [kind === 'cron' && preview.error, 'cronInvalid'],
    [kind === 'cron' && preview.slots.length === 0, 'cronNoSlots'],
    [isBad(figures.maxCreditsPerRun), 'credits'],
    [isBad(figures.maxToolCallsPerRun) || figures.maxToolCallsPerRun > TOOL_CALLS.max, 'calls'],
    [isBad(figures.maxWallMsPerRun), 'wall'],
    [isBad(figures.dailyCreditCap), 'daily'],
    [!form.model, 'model'],
    [!form.workspacePath.trim(), 'workspace'],
    [isBad(figures.expireAtMs), 'endDate'],
    [isBad(figures.maxRuns), 'maxRuns'],
    [form.command.trim() && form.permissionMode !== 'allow', 'command'],
    // Only cron tasks are opened for editing.
    [form.id && kind !== 'cron', 'kind'],
  ] as const
  const failed = checks.find(([fails]) => fails)
  // Undefined when nothing fails. The key for an event without its specification comes from the
  // kind of event, as in schedules.check.process_exit.
  return failed && `schedules.check.${failed[1]}`
}

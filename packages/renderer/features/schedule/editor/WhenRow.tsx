/** When a task runs: by cron, once, or on an event. */
import { EVENT_KINDS } from '@larkspan/core/schedule/records.ts'
import { localTimeZone } from '@larkspan/core/schedule/taskRules.ts'
import { formatDateTime } from '../../../base/i18n/formatDateTime.ts'
import { type Translate, useText } from '../../../base/i18n/text.ts'
import { Input } from '../../../base/kit/Input.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { Select } from '../../../base/kit/Select.tsx'
import { ScheduleFormRow } from './ScheduleFormRow.tsx'
import {
  type FormProps,
  formatLocalDateTime,
  kindOf,
  PRESET_IDS,
  parseLocalDateTime,
  SCHEDULE_PRESETS,
  type SlotPreview,
  type TaskForm,
  withPreset,
} from './taskForm.ts'

/**
 * Placeholders for the event field, looked up by triggerKind, so a further kind of event needs an
 * entry here.
 */
const SPEC_EXAMPLES = { process_exit: 'train.py', file_change: 'src/**' }

/**
 * Draws the choice of preset and, after it, the fields that fit the kind which kindOf derives from
 * it: weekday and custom both show the cron text. Choosing a preset goes through withPreset, which
 * also replaces the cron text. Typing in the cron field turns the preset to custom, even if the
 * text comes to equal a preset again. What was entered for runAtLocal and triggerSpec stays in the
 * form while their fields are hidden.
 */
export function WhenRow({ form, change, preview }: FormProps & { preview: SlotPreview }) {
  const t = useText()
  const kind = kindOf(form)
  return (
    <ScheduleFormRow label={t('schedules.form.schedule')}>
      <div className="task-editor__fields is-filled">
        <Select
          value={form.presetId}
          options={PRESET_IDS.map((value) => ({ value, label: t(`schedules.preset.${value}`) }))}
          ariaLabel={t('schedules.form.preset')}
          onChange={(presetId) => change(withPreset(form, presetId))}
        />
        {kind === 'cron' && (
          <Input
            className="schedules__code"
            value={form.cronExpr}
            placeholder={SCHEDULE_PRESETS.daily}
            ariaLabel={t('schedules.form.cron')}
            onChange={(event) => change({ presetId: 'custom', cronExpr: event.target.value })}
          />
        )}
        {kind === 'once' && (
          <Input
            type="datetime-local"
            value={form.runAtLocal}
            min={formatLocalDateTime(Date.now())}
            ariaLabel={t('schedules.form.once')}
            onChange={(event) => change({ runAtLocal: event.target.value })}
          />
        )}
        {kind === 'event' && (
          <>
            <Select
              value={form.triggerKind}
              options={EVENT_KINDS.map((value) => ({ value, label: t(`schedules.form.event.${value}`) }))}
              ariaLabel={t('schedules.form.event')}
              onChange={(triggerKind) => change({ triggerKind })}
            />
            <Input
              className="schedules__code"
              value={form.triggerSpec}
              placeholder={SPEC_EXAMPLES[form.triggerKind]}
              ariaLabel={t('schedules.form.event.spec')}
              onChange={(event) => change({ triggerSpec: event.target.value })}
            />
          </>
        )}
      </div>
      <Note tone={preview.error ? 'error' : undefined}>
        {kind === 'cron' ? slotsNote(preview, t) : noteFor(form, t)}
      </Note>
    </ScheduleFormRow>
  )
}

/**
 * The note for cron tasks. The order of the tests matters: slots is empty while an answer is
 * awaited too, so loading comes first, and an error is more use than the text for no runs. A blank
 * expression is neither loading nor wrong and gets that last text.
 */
function slotsNote({ loading, error, slots }: SlotPreview, t: Translate): string {
  if (loading) return t('schedules.form.cron.computing')
  if (slots.length === 0) return error || t('schedules.form.cron.none')
  // Non-breaking spaces hold each time together, so a line wraps between two times and not between
  // a date and its hour.
  const times = slots.map((slot) => formatDateTime(slot).replaceAll(' ', '\u00a0'))
  return t('schedules.form.cron.next', { zone: localTimeZone() }) + times.join(' · ')
}

/**
 * The note for tasks that run once or on an event, joined from whole sentences.
 */
function noteFor(form: TaskForm, t: Translate): string {
  // Undefined while the field is empty or unfinished; the sentence that names the time is then
  // left out.
  const runAtMs = parseLocalDateTime(form.runAtLocal)
  // For an event of the kind file_change the keys end in note, note.file_change, workspace and
  // limit, in this order.
  const sentences =
    form.presetId === 'event'
      ? (['note', `note.${form.triggerKind}`, 'workspace', 'limit'] as const).map((key) =>
          t(`schedules.form.event.${key}`),
        )
      : [
          t('schedules.form.once.note'),
          runAtMs && t('schedules.form.once.at', { time: formatDateTime(runAtMs), zone: localTimeZone() }),
          t('schedules.form.once.fixed'),
        ]
  // Drops the missing sentence first, or its place would leave a double space.
  return sentences.filter(Boolean).join(' ')
}

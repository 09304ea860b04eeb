/** What a task may spend, when it tells the user, and when it ends. */
import { NOTIFY_POLICIES } from '@larkspan/core/schedule/records.ts'
import type { ComponentProps } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Input } from '../../../base/kit/Input.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { Select } from '../../../base/kit/Select.tsx'
import { preferences } from '../../../base/state/preferences.ts'
import { accessStore } from '../../modelAccess/accessStore.ts'
import { ScheduleFormRow } from './ScheduleFormRow.tsx'
import { type FormProps, type NumberField, TOOL_CALLS } from './taskForm.ts'

/** What a typical turn costs on a model whose rate is 1. */
const CREDITS_PER_TURN = 30_573 / 2000

/**
 * The end of an event task gets a note of its own: it has the error tone until a run limit or an
 * end date is filled in, and the warning tone from then on. For other tasks that note has no text.
 */
export function LimitRows({ form, change }: FormProps) {
  const t = useText()
  // Serves only as the placeholder of the task's own daily cap; it is not written to the form.
  const globalCap = preferences((state) => state.scheduleDailyCreditCap)
  // Looked up among the built-in models only. With a model that is not there the rate is undefined
  // and no estimate is shown.
  const rate = accessStore((state) => state.builtInModels.find(({ id }) => id === form.model)?.creditRate)
  // A limit of 50 at rate 2 gives 50 / (2 × 15.2865), about 1.6, which is shown as 1 turn. A
  // missing or zero rate gives 0, so there is no division by it.
  const turns = rate ? Number(form.maxCredits) / (rate * CREDITS_PER_TURN) : 0
  // An empty limit gives 0 and an unreadable one NaN; neither is above 0, so the text stays empty.
  // A limit of 5 at rate 1 is about 0.3 turns, which is raised to 1 instead of being shown as 0.
  const estimate =
    turns > 0 ? t('schedules.form.credits.estimate', { n: Math.max(1, Math.floor(turns)) }) : ''
  // Ties an input to one form field, whose name becomes the key of the change. The text is passed
  // on as typed, without conversion to a number. The rows spread this first and then add their own
  // attributes.
  const bound = (field: NumberField | 'expireDate'): ComponentProps<typeof Input> => ({
    value: form[field],
    onChange: (event) => change({ [field]: event.target.value }),
  })

  return (
    <>
      <ScheduleFormRow label={t('schedules.form.budget')}>
        <div className="task-editor__fields">
          <InlineField
            {...bound('maxCredits')}
            min={0.5}
            step={0.5}
            ariaLabel={t('schedules.form.credits')}
            unit={t('schedules.form.credits.unit') + estimate}
          />
          <InlineField
            {...bound('maxWallMinutes')}
            label={t('schedules.form.wall')}
            ariaLabel={t('schedules.form.wall.field')}
            unit={t('schedules.form.wall.unit')}
          />
          <InlineField
            {...bound('maxToolCalls')}
            max={TOOL_CALLS.max}
            label={t('schedules.form.calls')}
            ariaLabel={t('schedules.form.calls.field')}
            unit={t('schedules.form.calls.unit')}
          />
        </div>
        <Note>{t('schedules.form.calls.note', TOOL_CALLS)}</Note>
      </ScheduleFormRow>
      <ScheduleFormRow label={t('schedules.form.daily')}>
        <InlineField
          {...bound('dailyCreditCap')}
          placeholder={String(globalCap)}
          label={t('schedules.form.daily.label')}
          ariaLabel={t('schedules.form.daily.field')}
          unit={t('schedules.form.daily.unit')}
        />
        <Note>{t('schedules.form.daily.note')}</Note>
      </ScheduleFormRow>
      <ScheduleFormRow label={t('schedules.form.notify')}>
        <Select
          className="task-editor__notify"
          value={form.notifyOn}
          options={NOTIFY_POLICIES.map((value) => ({ value, label: t(`schedules.form.notify.${value}`) }))}
          ariaLabel={t('schedules.form.notify.field')}
          onChange={(notifyOn) => change({ notifyOn })}
        />
      </ScheduleFormRow>
      <ScheduleFormRow label={t('schedules.form.end')}>
        <div className="task-editor__fields">
          <InlineField
            {...bound('maxRuns')}
            placeholder="∞"
            label={t('schedules.form.maxRuns')}
            ariaLabel={t('schedules.form.maxRuns.field')}
          />
          <InlineField
            {...bound('expireDate')}
            type="date"
            label={t('schedules.form.endDate')}
            ariaLabel={t('schedules.form.endDate')}
          />
        </div>
        <Note>{t('schedules.form.end.note')}</Note>
        <Note tone={form.maxRuns || form.expireDate ? 'warning' : 'error'}>
          {form.presetId === 'event' && t('schedules.form.end.required')}
        </Note>
      </ScheduleFormRow>
    </>
  )
}

/**
 * The defaults stand before the spread so that a caller can replace them: the credits field lowers
 * min to 0.5, and the end date sets its own type.
 */
function InlineField({
  label,
  unit,
  ...input
}: ComponentProps<typeof Input> & { label?: string; unit?: string }) {
  return (
    <div className="inline-field">
      {label}
      <Input type="number" min={1} {...input} />
      {unit && <span className="ui-note">{unit}</span>}
    </div>
  )
}

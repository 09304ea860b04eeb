/** What a task may do. The writable tier is entered only with a warning, and only by a new task. */
import { TriangleAlert } from 'lucide-react'
import { type Ref, useRef, useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { showToast } from '../../../base/kit/showToast.ts'
import { scheduleStore } from '../scheduleStore.ts'
import { ScheduleFormRow } from './ScheduleFormRow.tsx'
import type { FormProps, TaskForm } from './taskForm.ts'

/**
 * The two rows depend on each other: a command can be typed only in the writable tier, and only
 * while the task has no id.
 */
export function PermissionRows({ form, change }: FormProps) {
  const t = useText()
  // The task as saved, or undefined for a new one. The lock and the restored command rest on it,
  // not on what the form holds now.
  const stored = scheduleStore((state) => state.tasks?.find(({ id }) => id === form.id))
  // Whether the warning is open. Pressing the writable tier only opens it, and the form changes on
  // confirmation. If that tier is already chosen, pressing it asks nothing.
  const [isAsking, setAsking] = useState(false)
  const writableTier = useRef<HTMLButtonElement>(null)
  const isWritable = form.permissionMode === 'allow'
  // A task saved as read-only cannot be raised to writable. One saved as writable gets no hint, so
  // it may go to read-only and back while it is edited.
  const lockedHint =
    stored && stored.permissionMode !== 'allow'
      ? t(stored.createdBy === 'ai' ? 'schedules.form.tier.lockedByAi' : 'schedules.form.tier.locked')
      : undefined

  function chooseReadOnly() {
    setAsking(false)
    // The change below empties the command, so the user is told, but only if there was text to
    // lose.
    if (form.command.trim()) showToast(t('schedules.form.command.cleared'))
    change({ permissionMode: 'readonly', command: '' })
  }

  /** Its buttons go with it, so that its tier takes the keyboard. */
  function closeQuestion() {
    setAsking(false)
    writableTier.current?.focus()
  }

  function confirmWritable() {
    closeQuestion()
    // Brings back the saved command, which chooseReadOnly may have emptied. The command field of a
    // saved task is read-only, so the user could not type it in again. A new task starts with an
    // empty command.
    change({ permissionMode: 'allow', command: stored?.command ?? '' })
  }

  return (
    <>
      <ScheduleFormRow label={t('schedules.form.tier')}>
        <div className="tiers">
          <PermissionTierCard tier="readonly" isActive={!isWritable} onChoose={chooseReadOnly} />
          <PermissionTierCard
            ref={writableTier}
            tier="allow"
            isActive={isWritable}
            lockedHint={lockedHint}
            onChoose={() => setAsking(!isWritable)}
          />
        </div>
        {isAsking && (
          <div ref={bringIntoView} className="task-editor__question">
            <TriangleAlert />
            <span>{t('schedules.form.tier.ask')}</span>
            <div className="ui-actions">
              <Button variant="primary" size="sm" onClick={confirmWritable}>
                {t('schedules.form.tier.confirm')}
              </Button>
              <Button variant="ghost" size="sm" onClick={closeQuestion}>
                {t('dialog.cancel')}
              </Button>
            </div>
          </div>
        )}
        <Note>{lockedHint}</Note>
        <Note tone="warning">{t(`schedules.form.tier.${form.permissionMode}.warning`)}</Note>
      </ScheduleFormRow>
      <ScheduleFormRow label={t('schedules.form.command')}>
        <textarea
          className="ui-input ui-input--md schedules__code"
          rows={2}
          spellCheck={false}
          value={form.command}
          disabled={!isWritable}
          readOnly={!!form.id}
          placeholder={isWritable ? t('schedules.form.command.example') : undefined}
          aria-label={t('schedules.form.command.field')}
          onChange={(event) => change({ command: event.target.value })}
        />
        <Note tone={isWritable ? undefined : 'warning'}>
          {t(isWritable ? 'schedules.form.command.note' : 'schedules.form.command.unavailable')}
        </Note>
        <Note>{isWritable && form.id && t('schedules.form.command.fixed')}</Note>
      </ScheduleFormRow>
    </>
  )
}

/**
 * React calls this with the element when the question appears and with null when it goes. Defined
 * outside the component, it stays the same function, so a redraw of the form does not scroll to
 * the question again.
 */
const bringIntoView = (question: HTMLElement | null) => void question?.scrollIntoView({ block: 'nearest' })

interface TierProps {
  ref?: Ref<HTMLButtonElement>
  tier: TaskForm['permissionMode']
  isActive: boolean
  /**
   * Does two jobs: it disables the tier's button and is the tooltip that says why.
   */
  lockedHint?: string
  onChoose(): void
}

function PermissionTierCard({ ref, tier, isActive, lockedHint, onChoose }: TierProps) {
  const t = useText()
  return (
    <button
      ref={ref}
      type="button"
      className={`tier tier--${tier}`}
      aria-pressed={isActive}
      disabled={!!lockedHint}
      title={lockedHint}
      onClick={onChoose}
    >
      <b>{t(`schedules.form.tier.${tier}`) + (isActive ? ' ●' : '')}</b>
      <span className="ui-note">{t(`schedules.form.tier.${tier}.about`)}</span>
    </button>
  )
}

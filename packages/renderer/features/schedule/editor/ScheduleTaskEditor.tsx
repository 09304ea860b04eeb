/*
 * Draws the form for one scheduled task and holds its values until they are saved or dropped. The
 * rows share one form and one change function, so an edit in any of them is merged in one place,
 * which also clears the last error. The cron text goes to the slot preview as well, whose answer
 * is shown beside the schedule and read again by the check on saving. Submitting runs that check
 * and then the call that stores the task; a failure at either step leaves the form open with its
 * text.
 */
import './taskEditor.css'
import { type SubmitEvent, useEffect, useRef, useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Input } from '../../../base/kit/Input.tsx'
import { takeKey, useModalLayer } from '../../../base/kit/modalStack.ts'
import { Note } from '../../../base/kit/Note.tsx'
import { showToast } from '../../../base/kit/showToast.ts'
import { useLastingState } from '../../../base/kit/useKeptState.ts'
import { useIsReady } from '../scheduleStore.ts'
import { LimitRows } from './LimitRows.tsx'
import { PermissionRows } from './PermissionRows.tsx'
import { ModelRow, WorkspaceRow } from './PlaceRows.tsx'
import { ScheduleFormRow } from './ScheduleFormRow.tsx'
import { closeEditor, saveTask } from './saveTask.ts'
import { findProblem, type TaskForm, TOOL_CALLS } from './taskForm.ts'
import { useSlotPreview } from './useSlotPreview.ts'
import { WhenRow } from './WhenRow.tsx'

/** Creates a task, or changes a cron task. Nothing is stored before Save. */
export function ScheduleTaskEditor({ start }: { start: TaskForm }) {
  const t = useText()
  const isReady = useIsReady()
  // What was written of a task that has changed since is out of date, and a new task belongs to the open project.
  const [form, setForm, dropForm] = useLastingState(
    `task ${start.id ? JSON.stringify(start) : start.workspacePath}`,
    start,
  )
  const [error, setError] = useState('')
  const [isSaving, setSaving] = useState(false)
  // Trimmed as findProblem trims it, so that a space typed at either end does not count as a new
  // expression and ask again.
  const preview = useSlotPreview(form.cronExpr.trim())
  const nameField = useRef<HTMLInputElement>(null)
  const rows = { form, change }

  // The keyboard goes into the form, and afterwards back to the button that opened it.
  useEffect(() => {
    // Has to be read before the next line, after which the active element is the name field.
    const opener = document.activeElement
    nameField.current?.focus()
    return () => {
      // When the focused field goes away with the form, the browser falls back to the body. If the
      // focus is anywhere else, the user has already moved on and it is left there.
      if (opener instanceof HTMLElement && document.activeElement === document.body) opener.focus()
    }
  }, [])

  useModalLayer(true, (event, passDown) => {
    if (event.key !== 'Escape') return passDown()
    takeKey(event) // Or the settings would close too.
    // Closes without dropForm, unlike Cancel, so Escape leaves the kept draft alone.
    closeEditor()
  })

  // Ends the editing for good, on Cancel and after a successful save. Without dropForm the draft
  // would outlive a task that is already stored.
  function end() {
    dropForm()
    closeEditor()
  }

  function change(fields: Partial<TaskForm>) {
    setError('')
    // Merged into the latest state and not into the form of this render, so two changes in quick
    // succession do not undo each other.
    setForm((before) => ({ ...before, ...fields }))
  }

  // The form has noValidate, so the browser submits even what its own rules reject, and the check
  // here is what stops it. currentTarget is read before the first await, since React clears it
  // once the handler has returned.
  async function save(event: SubmitEvent) {
    event.preventDefault()
    // A date without its year reads as none.
    const unfinishedDate = event.currentTarget.querySelector('[type="date"]:invalid')
    // A half-typed date field reports no value, which figuresOf takes as no end date, so without
    // the second part the task could be stored without one. It counts only when findProblem has
    // nothing to say.
    const problem = findProblem(form, preview) ?? (unfinishedDate && 'schedules.check.endDate')
    setError(problem ? t(problem, { ...TOOL_CALLS, error: preview.error }) : '')
    if (problem) return
    setSaving(true)
    const result = await saveTask(form)
    // Reached after a rejected call too, because saveTask turns that into a result. The button is
    // free again before the result is looked at, so a refused save can be tried once more.
    setSaving(false)
    if (!result.ok) return setError(result.error)
    end()
    showToast(t(form.id ? 'schedules.form.saved' : 'schedules.form.created'))
  }

  return (
    <form className="ui-card task-editor" noValidate onSubmit={save}>
      <h3>{t(form.id ? 'schedules.form.edit' : 'schedules.form.new')}</h3>
      <ScheduleFormRow label={t('schedules.form.name')}>
        <Input
          ref={nameField}
          value={form.name}
          placeholder={t('schedules.form.name.example')}
          ariaLabel={t('schedules.form.name.field')}
          onChange={(event) => change({ name: event.target.value })}
        />
      </ScheduleFormRow>
      <ScheduleFormRow label={t('schedules.form.prompt')}>
        <textarea
          className="ui-input ui-input--md"
          rows={4}
          spellCheck={false}
          value={form.prompt}
          placeholder={t('schedules.form.prompt.example')}
          aria-label={t('schedules.form.prompt')}
          onChange={(event) => change({ prompt: event.target.value })}
        />
      </ScheduleFormRow>
      <WhenRow {...rows} preview={preview} />
      <PermissionRows {...rows} />
      <LimitRows {...rows} />
      <ModelRow {...rows} />
      <WorkspaceRow {...rows} />
      <footer className="task-editor__buttons ui-actions ui-pinned">
        <Button type="submit" variant="primary" loading={isSaving} disabled={!isReady}>
          {t(form.id ? 'schedules.form.save' : 'schedules.form.create')}
        </Button>
        <Button variant="ghost" onClick={end}>
          {t('dialog.cancel')}
        </Button>
        <Note tone="error">{error}</Note>
      </footer>
    </form>
  )
}

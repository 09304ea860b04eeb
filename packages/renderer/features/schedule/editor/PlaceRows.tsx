/** On which model a task runs, and in which folder. */
import { bridge } from '../../../base/bridge.ts'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Input } from '../../../base/kit/Input.tsx'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { Note } from '../../../base/kit/Note.tsx'
import { Select } from '../../../base/kit/Select.tsx'
import { preferences } from '../../../base/state/preferences.ts'
import { accessStore } from '../../modelAccess/accessStore.ts'
import { ScheduleFormRow } from './ScheduleFormRow.tsx'
import type { FormProps } from './taskForm.ts'

/**
 * The select gets form.model itself as its label, so a model that is in neither list can still be
 * shown.
 */
export function ModelRow({ form, change }: FormProps) {
  const t = useText()
  const hosted = accessStore((state) => state.builtInModels)
  const own = preferences((state) => state.customModels)
  // Built-in models come first, with their rate if they have one. The user's own follow, named by
  // their model where the label is empty. Choosing either kind puts its id into the form.
  const options = [
    ...hosted.map(({ id, label, creditRate: rate }) => ({
      value: id,
      label: rate ? t('schedules.form.model.rated', { label, rate }) : label,
      group: t('schedules.form.model.account'),
    })),
    ...own.map(({ id, label, model }) => ({
      value: id,
      label: t('schedules.form.model.ownKey', { label: label || model }),
      group: t('schedules.form.model.own'),
    })),
  ]
  // Compares both fields because the form may hold an own model's id or its model name; matching
  // the id alone would show the account note for the latter.
  const isOwn = own.some(({ id, model }) => id === form.model || model === form.model)
  return (
    <ScheduleFormRow label={t('schedules.form.model')}>
      <Select
        searchable
        value={form.model}
        valueLabel={form.model || undefined}
        options={options}
        placeholder={t(options.length > 0 ? 'schedules.form.model.choose' : 'schedules.form.model.none')}
        ariaLabel={t('schedules.form.model')}
        onChange={(model) => change({ model })}
      />
      <Note>{t(isOwn ? 'schedules.form.model.ownNote' : 'schedules.form.model.accountNote')}</Note>
    </ScheduleFormRow>
  )
}

/**
 * The folder can be set only while the task has no id. After that the input is read-only, the
 * browse button is gone and the note says that the folder is fixed.
 */
export function WorkspaceRow({ form, change }: FormProps) {
  const t = useText()
  async function browse() {
    // A failed call goes to ignoreFailure instead of rejecting in the click handler. The form
    // keeps its path unless a folder comes back, so an empty answer does not clear it.
    const workspacePath = await bridge.config.pickDirectory(form.workspacePath).catch(ignoreFailure)
    if (workspacePath) change({ workspacePath })
  }
  return (
    <ScheduleFormRow label={t('schedules.form.workspace')}>
      <div className="task-editor__fields is-filled">
        <Input
          className="schedules__code"
          value={form.workspacePath}
          readOnly={!!form.id}
          ariaLabel={t('schedules.form.workspace')}
          onChange={(event) => change({ workspacePath: event.target.value })}
        />
        {!form.id && <Button onClick={browse}>{t('common.browse')}</Button>}
      </div>
      <Note>{t(form.id ? 'schedules.form.workspace.fixed' : 'schedules.form.workspace.note')}</Note>
    </ScheduleFormRow>
  )
}

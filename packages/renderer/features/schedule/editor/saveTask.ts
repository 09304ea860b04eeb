/** Opening the task editor, and sending what it holds. */
import { asFailure, type Result } from '@larkspan/core/result.ts'
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { localTimeZone } from '@larkspan/core/schedule/taskRules.ts'
import { bridge } from '../../../base/bridge.ts'
import { preferences } from '../../../base/state/preferences.ts'
import { uiStore } from '../../../base/state/uiStore.ts'
import { editorStore } from '../../editor/editorStore.ts'
import { findModel, isCustomModel } from '../../modelAccess/models.ts'
import { scheduleStore } from '../scheduleStore.ts'
import { figuresOf, formOf, kindOf, newForm, parseLocalDateTime, type TaskForm } from './taskForm.ts'

let opened = 0

/** A new task works in the open project. */
export function openEditor(task?: ScheduledTask): void {
  const { activeModelId, workspacePath } = preferences.getState()
  const folder = editorStore.getState().project?.path || uiStore.getState().currentWorkspace || workspacePath
  const form = task ? formOf(task) : newForm(findModel(activeModelId)?.id ?? '', folder)
  scheduleStore.setState({ editing: { form, key: ++opened } })
}

export const closeEditor = (): void => scheduleStore.setState({ editing: undefined })

/** For a form that has passed its check. */
export function saveTask(form: TaskForm): Promise<Result> {
  const { id, name, prompt, model, notifyOn, permissionMode, cronExpr, triggerKind, triggerSpec } = form
  const chosen = findModel(model)
  // A model that is not on offer just now, after signing out for one, stays on the path that it had.
  const execPath = chosen && (isCustomModel(chosen) ? ('local' as const) : ('account' as const))
  const shared = {
    ...figuresOf(form),
    name,
    prompt,
    model,
    execPath,
    notifyOn,
    permissionMode,
    timezone: localTimeZone(),
  }
  if (id) return bridge.schedule.updateTask(id, { ...shared, cronExpr }).catch(asFailure)

  const when = {
    cron: { cronExpr },
    once: { runAtMs: parseLocalDateTime(form.runAtLocal) },
    event: { triggerKind, triggerSpec },
  }[kindOf(form)]
  const { workspacePath, command } = form
  const isolateWrite = permissionMode === 'allow' ? 1 : 0
  return bridge.schedule
    .createTask({ ...shared, ...when, workspacePath, command, isolateWrite })
    .catch(asFailure)
}

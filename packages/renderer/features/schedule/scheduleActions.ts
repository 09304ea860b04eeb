/** What the buttons of tasks and inbox items do. A failure ends in a toast; a success comes back as a change. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { asFailure, errorText, type Result } from '@larkspan/core/result.ts'
import type { ListedInboxItem, ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { askToConfirm } from '../../base/kit/askToConfirm.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { loadSession } from '../chat/sessions.ts'
import { loadHistory, scheduleStore } from './scheduleStore.ts'

export async function succeeds(request: Promise<Result>, failure: AppTextKey): Promise<boolean> {
  const result = await request.catch(asFailure)
  if (!result.ok) showToast(t(failure, { error: result.error }))
  return result.ok
}

export function switchTask(id: string, isOn: boolean): void {
  void succeeds(bridge.schedule.setEnabled(id, isOn), 'schedules.switchFailed')
}

export async function runTaskNow({ id, name }: ScheduledTask): Promise<void> {
  if (await whileBusy(id, succeeds(bridge.schedule.runNow(id), 'schedules.runNow.failed')))
    showToast(t('schedules.runNow.started', { name }))
}

export async function deleteTask({ id, name }: ScheduledTask): Promise<void> {
  const { inbox } = scheduleStore.getState()
  const waiting = inbox.filter(
    (item) => item.taskId === id && item.kind === 'pending_change' && !item.settledAs,
  )
  const question = [t('schedules.delete.confirm', { name })]
  if (waiting.length > 0) question.push(t('schedules.delete.loses', { n: waiting.length }))
  if (!(await askToConfirm(t('schedules.delete'), question.join('\n')))) return
  const isDeleted = await whileBusy(id, succeeds(bridge.schedule.deleteTask(id), 'schedules.delete.failed'))
  if (isDeleted && scheduleStore.getState().editing?.form.id === id)
    scheduleStore.setState({ editing: undefined })
}

export function toggleHistory(taskId: string): void {
  scheduleStore.setState(({ history }) => ({ history: history?.taskId === taskId ? undefined : { taskId } }))
  void loadHistory()
}

export async function stopRun(): Promise<void> {
  try {
    const { ok } = await bridge.schedule.stopRun()
    showToast(t(ok ? 'schedules.stop.requested' : 'schedules.stop.nothing'))
  } catch (error) {
    showToast(t('schedules.stop.failed', { error: errorText(error) }))
  }
}

export function archiveItem(id: string): void {
  void succeeds(bridge.schedule.archiveInbox(id), 'schedules.inbox.archiveFailed')
}

export function openSessionOf({ sessionId }: ListedInboxItem): void {
  if (sessionId) openInboxSession(sessionId)
  else showToast(t('schedules.inbox.noSession'))
}

/** Shows a run's conversation in the chat, which saves its own first. */
export function openInboxSession(sessionId: string): void {
  uiStore.getState().setSettingsOpen(false)
  void loadSession(sessionId).then((isFound) => isFound || showToast(t('schedules.inbox.noSession')))
}

function whileBusy<T>(busyTaskId: string, work: Promise<T>): Promise<T> {
  scheduleStore.setState({ busyTaskId })
  return work.finally(() => scheduleStore.setState({ busyTaskId: undefined }))
}

/** Starts and stops scheduled tasks, and feeds the scheduler with what happens around it. */
import type { ListedTask, ScheduledTask, ScheduleStatus } from '@larkspan/core/schedule/records.ts'
import { withBudget } from '@larkspan/system/withBudget.ts'
import { onAccountChange } from '../../account/accountSession.ts'
import { isLongUnanswered } from '../../agent/chat/decisions.ts'
import { hasUserTurnJustEnded, isUserTurnRunning, onUserTurnEnd } from '../../agent/chat/withSessionTurn.ts'
import { tellOfDamage } from '../../base/damagedFiles.ts'
import { desktop } from '../../base/desktop.ts'
import { sendToPage } from '../../base/events.ts'
import { closeInbox, openInbox } from '../../base/inboxNotes.ts'
import { getExtra, setExtra } from '../../base/settings/store.ts'
import { onUserWrite } from '../../workspace/project/onUserWrite.ts'
import { addProjectWatcherListener } from '../../workspace/project/watcher.ts'
import { announceScheduleChange, onScheduleChange } from './changes.ts'
import { deleteRunSessions } from './deleteRunSessions.ts'
import { egressResolved } from './egress.ts'
import { isAccountAway } from './isAccountAway.ts'
import { log } from './log.ts'
import { EventWatchers } from './loop/EventWatchers.ts'
import { followCommands } from './loop/followCommands.ts'
import type { RunRequest } from './loop/RunRequest.ts'
import { Scheduler } from './loop/Scheduler.ts'
import {
  closeScheduleStore,
  initScheduleStore,
  scheduleStoreNotReadyReason,
  scheduleStoreReady,
} from './store/database.ts'
import { addInbox, pruneInbox, unreadInboxCount } from './store/inbox.ts'
import { countPendingPatches, pruneRuns } from './store/runs.ts'
import { adoptTasks, countEnabledTasks } from './store/tasks.ts'

const KEPT_MS = 90 * 24 * 3_600_000
const REFRESH_MS = 30_000
const QUIT_WAIT_MS = 5000

let service: { scheduler: Scheduler; watchers: EventWatchers; stops: (() => void)[] } | undefined
/** Undefined until the system has been asked. */
let isOnBattery: boolean | undefined

/** Nothing before the start, and while the store is unusable. */
export const currentScheduler = (): Scheduler | undefined => service?.scheduler

/** With a store that does not open, the rest of the program goes on without. */
export function initScheduledTasks(userDataDir: string): void {
  const backup = initScheduleStore(userDataDir)
  if (scheduleStoreReady()) openInbox((note) => addInbox({ runId: '', taskId: '', kind: 'failed', ...note }))
  if (backup) tellOfDamage('tasks', backup)
  if (service || !scheduleStoreReady()) return
  deleteRunSessions(pruneRuns(Date.now() - KEPT_MS))
  pruneInbox(Date.now() - KEPT_MS)

  adoptTasks()

  const runTask = async (request: RunRequest) => (await import('./run/runTask.ts')).runTask(request)
  // One forgotten card would else stop every nightly task.
  const isChatting = () => isUserTurnRunning() && !isLongUnanswered()
  const mustWait = () => (isOnBattery === undefined ? undefined : isOnBattery || isChatting())
  const scheduler = new Scheduler({ runTask, mustWait })
  const notifyFileChanges = (paths: string[]) => scheduler.trigger({ kind: 'file_change', paths })
  // They may be the work of the agent's commands, which must start no runs that cost credits.
  const notifyOthersChanges = (paths: string[]) =>
    isChatting() || hasUserTurnJustEnded() || notifyFileChanges(paths)
  const watchers = new EventWatchers(notifyOthersChanges)
  const refresh = () => {
    watchers.sync()
    if (countEnabledTasks() > 0 || scheduler.running) void readPower()
  }
  const timer = setInterval(refresh, REFRESH_MS)
  service = {
    scheduler,
    watchers,
    stops: [
      () => clearInterval(timer),
      () => watchers.stop(),
      onScheduleChange(refresh),
      onUserTurnEnd(announceScheduleChange),
      onAccountChange(() => {
        adoptTasks()
        scheduler.followAccount()
        announceScheduleChange()
      }),
      addProjectWatcherListener((_, byOthers) => notifyOthersChanges(byOthers)),
      onUserWrite((path) => notifyFileChanges([path])),
      followCommands(scheduler),
    ],
  }
  refresh()
}

/** Gives the run in flight a moment to hand in its changes and to remove its copy. */
export async function stopScheduledTasks(): Promise<void> {
  const { scheduler, stops = [] } = service ?? {}
  service = undefined
  isOnBattery = undefined
  for (const stop of stops) stop()
  if (scheduler) await withBudget(scheduler.stop(), QUIT_WAIT_MS)
  closeInbox()
  closeScheduleStore()
}

export function scheduleStatus(): ScheduleStatus {
  const { list, custom } = egressResolved()
  return {
    ready: scheduleStoreReady(),
    notReadyReason: scheduleStoreNotReadyReason(),
    enabled: getExtra('scheduleEnabled'),
    running: service?.scheduler.running ?? null,
    lastWakeAtMs: service?.scheduler.lastWakeAtMs ?? 0,
    unreadInbox: unreadInboxCount(),
    schedulerRunning: service !== undefined,
    pendingPatches: countPendingPatches(),
    egressAllow: list,
    egressCustom: custom,
  }
}

export function whyTaskWaits(task: ScheduledTask): ListedTask['waits'] {
  const { enabled, triggerKind, workspacePath } = task
  if (!enabled || !service) return null
  if (isAccountAway(task)) return 'account'
  if (isOnBattery) return 'battery'
  return triggerKind === 'file_change' ? service.watchers.whyUnheard(workspacePath) : null
}

/** The master switch, for the tray. */
export function toggleAll(): void {
  setExtra('scheduleEnabled', !getExtra('scheduleEnabled'))
  sendToPage('config:changed', { key: 'scheduleEnabled' })
  announceScheduleChange()
}

async function readPower(): Promise<void> {
  const now = await desktop().isOnBattery()
  if (now === isOnBattery) return
  if (now) log('改用电池 → 定时任务暂停触发（接回电源自动恢复）')
  else if (isOnBattery) log('已接电源 → 定时任务恢复')
  isOnBattery = now
  announceScheduleChange()
}

/** The rows of the inbox. A conversation stands there once, as whatever says most about it. */
import type { ListedInboxItem, ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { clip } from '@larkspan/core/text/oneLine.ts'
import type { ChatSessionSummary } from '@larkspan/core/types/conversation.ts'
import type { AgentRunRecord } from '@larkspan/core/unattended/agentRun.ts'
import { t } from '../../../base/i18n/text.ts'
import { baseName } from '../../editor/paths.ts'
import type { AgentsState } from '../agentsStore.ts'
import type { ForegroundRun } from '../foregroundRun.ts'
import { foregroundLook, type Look, noticeLook, RUNNING_TASK_LOOK, runLook, SAVED_LOOK } from '../looks.ts'

/**
 * Limits only the saved conversations; runs and notices are all listed.
 */
const MAX_RECENT_SESSIONS = 8
const MAX_DETAIL_CHARS = 240
/** What the agent has written bold or as code, and the sign before a heading. */
const MARKED = /(\*\*|`)(.+?)\1|^#{1,6} +/gm

export interface AgentItem extends Look {
  /**
   * Prefixed with the kind of row, so a run and a notice with the same id stay apart as React
   * keys.
   */
  id: string
  source: 'current' | 'schedule' | 'background' | 'session'
  title: string
  /** The project's or the task's name. */
  origin: string
  detail: string
  timestamp: number
  /**
   * Missing for a running task and for notices without a conversation.
   */
  sessionId?: string
  /**
   * Set only for notices; removing a row relies on that to tell them from background runs.
   */
  inboxId?: string
  unread?: boolean
}

/** The notices only name them by an id. */
type Tasks = Pick<ScheduledTask, 'id' | 'name'>[]

/** Newest first. */
export function buildAgentItems(
  agents: AgentsState,
  tasks: Tasks,
  sessions: ChatSessionSummary[],
): AgentItem[] {
  const { currentRun, backgroundRuns, scheduleStatus, notices = [] } = agents
  const items = [
    ...(currentRun ? [foregroundItem(currentRun)] : []),
    ...(scheduleStatus?.running ? [runningTaskItem(scheduleStatus.running.taskId, tasks)] : []),
    ...backgroundRuns.map(backgroundItem),
    ...notices.map((notice) => noticeItem(notice, tasks)),
  ]
  // A saved conversation whose session already has a row from the sources above is left out below,
  // as are those without messages.
  const shown = new Set(items.map(({ sessionId }) => sessionId))
  const recent = sessions
    .filter(({ id, messageCount }) => !shown.has(id) && messageCount > 0)
    .map(sessionItem)
  // Sorted before the cut, so the eight kept are the newest, and again to mix them with the rest.
  // Sorting in place is harmless to the store, since filter and map have made a new array.
  return [...items, ...recent.sort(newestFirst).slice(0, MAX_RECENT_SESSIONS)].sort(newestFirst)
}

/**
 * Closing separators go first, or the last part of the path would be empty: "/w/Blink/" becomes
 * "/w/Blink" and then "Blink".
 */
export const folderName = (path: string | null): string =>
  baseName((path ?? '').trim().replace(/[/\\]+$/, ''))

/**
 * Equal times are settled by id, so such rows do not swap places between renders.
 */
const newestFirst = (one: AgentItem, other: AgentItem) =>
  other.timestamp - one.timestamp || one.id.localeCompare(other.id)

function foregroundItem(run: ForegroundRun): AgentItem {
  const { sessionId, title, fileCount: n = 0 } = run
  return {
    ...foregroundLook(run),
    id: `current:${sessionId}`,
    source: 'current',
    title,
    origin: folderName(run.projectPath),
    detail: run.phase === 'review' ? t('agents.detail.files', { n }) : run.detail,
    timestamp: run.updatedAt,
    sessionId,
  }
}

/**
 * A run up for review shows its number of files unless it also has an error, which then takes the
 * detail's place.
 */
function backgroundItem(run: AgentRunRecord): AgentItem {
  const { sessionId, changedFiles: n = 0 } = run
  return {
    ...runLook(run),
    id: `background:${sessionId}`,
    source: 'background',
    title: run.title || run.prompt,
    origin: folderName(run.projectPath),
    detail: run.state === 'review' && !run.error ? t('agents.detail.files', { n }) : runDetailText(run),
    timestamp: run.updatedAt,
    sessionId,
  }
}

/**
 * A pending decision goes before an error, and an error before the last output. Of the latter two
 * only the last paragraph is kept; trimming first keeps closing blank lines from making that one
 * empty.
 */
function runDetailText({ pending, error, lastOutput }: AgentRunRecord): string {
  const text =
    pending?.detail ||
    ((error || lastOutput)
      .trim()
      .split(/\n{2,}/)
      .at(-1) ??
      '')
  // The second group is the text between the marks. It is empty for a heading's sign, which
  // therefore just disappears.
  return clip(text.replace(MARKED, '$2'), MAX_DETAIL_CHARS)
}

/**
 * Stamped with the present at every build, so a running task sorts above rows with earlier times.
 * Its id stands in for the name until the tasks have been read.
 */
function runningTaskItem(taskId: string, tasks: Tasks): AgentItem {
  return {
    ...RUNNING_TASK_LOOK,
    id: `schedule-running:${taskId}`,
    source: 'schedule',
    title: tasks.find(({ id }) => id === taskId)?.name ?? taskId,
    origin: t('agents.meta.schedule'),
    detail: '',
    timestamp: Date.now(),
  }
}

/**
 * An empty title gives way to the task's name, and that to the bare kind. A null session becomes
 * undefined, as the row's type asks, and a notice without a reading time is unread.
 */
function noticeItem(notice: ListedInboxItem, tasks: Tasks): AgentItem {
  const taskName = tasks.find(({ id }) => id === notice.taskId)?.name
  return {
    ...noticeLook(notice.kind),
    id: `inbox:${notice.id}`,
    source: 'schedule',
    title: notice.title || taskName || notice.kind,
    origin: taskName ?? t('agents.meta.schedule'),
    detail: notice.body ?? '',
    timestamp: notice.createdAtMs,
    sessionId: notice.sessionId ?? undefined,
    inboxId: notice.id,
    unread: !notice.readAtMs,
  }
}

function sessionItem({ id, title, projectPath, messageCount: n, timestamp }: ChatSessionSummary): AgentItem {
  return {
    ...SAVED_LOOK,
    id: `session:${id}`,
    source: 'session',
    title,
    origin: folderName(projectPath),
    detail: t('agents.detail.messages', { n }),
    timestamp,
    sessionId: id,
  }
}

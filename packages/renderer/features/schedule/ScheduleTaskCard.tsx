/*
 * Draws one scheduled task as a card with its state, its schedule, its last and next run and the
 * buttons that act on it. The task comes in as a prop, while scheduleStore tells whether its
 * history is open, whether it is busy and whether a run is under way. The controls call the
 * schedule actions and change no state here. The reason why a task is off is worked out by one
 * function, which serves the badge, its tone and the line about the next run.
 */
import type { ListedTask, ScheduledTask } from '@larkspan/core/schedule/records.ts'
import {
  isCronTask,
  isEventTask,
  isOneShotTimeTask,
  taskExhausted,
} from '@larkspan/core/schedule/taskRules.ts'
import { memo } from 'react'
import { formatDateTime } from '../../base/i18n/formatDateTime.ts'
import { useText } from '../../base/i18n/text.ts'
import { timeAgo } from '../../base/i18n/timeAgo.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { Toggle } from '../../base/kit/Toggle.tsx'
import { openEditor } from './editor/saveTask.ts'
import { presetOf } from './editor/taskForm.ts'
import { RunHistory, runTone } from './RunHistory.tsx'
import { deleteTask, runTaskNow, switchTask, toggleHistory } from './scheduleActions.ts'
import { scheduleStore, useIsReady } from './scheduleStore.ts'

/**
 * Reasons not listed leave the badge without a tone. The keys are typed by what whyOff can return,
 * so a misspelt reason does not compile.
 */
const OFF_TONES: Partial<Record<ReturnType<typeof whyOff>, 'warning' | 'error'>> = {
  consecutive_failures: 'warning',
  failed: 'error',
  missed: 'error',
}

/**
 * Memoized, so a card whose task object is unchanged is not redrawn along with the list; its own
 * store selectors can still redraw it.
 */
export const ScheduleTaskCard = memo(({ task }: { task: ListedTask }) => {
  const t = useText()
  const isHistoryOpen = scheduleStore((state) => state.history?.taskId === task.id)
  // False for an enabled task, so this value also decides whether the badge shows and whether the
  // reason takes the place of the next run time.
  const offLabel = !task.enabled && t(`schedules.off.${whyOff(task)}`)
  const next = isEventTask(task)
    ? t('schedules.nextEvent')
    : formatDateTime(task.nextRunAtMsReal, task.timezone)

  return (
    <article className="ui-card task-card ui-stack" aria-label={task.name}>
      <div className="task-card__head">
        <b className="ui-cut" title={task.name}>
          {task.name}
        </b>
        {task.createdBy === 'ai' && <Badge tone="accent">{t('schedules.byAi')}</Badge>}
        {offLabel && <Badge tone={OFF_TONES[whyOff(task)]}>{offLabel}</Badge>}
        {task.consecutiveFailures > 0 && !task.pausedReason && (
          <span className="ui-note ui-tone--warning">
            {t('schedules.failures', { n: task.consecutiveFailures })}
          </span>
        )}
        <Toggle
          checked={task.enabled === 1}
          ariaLabel={t('schedules.enableTask')}
          onChange={(isOn) => switchTask(task.id, isOn)}
        />
      </div>
      <div className="task-card__facts ui-note">
        <span>
          {t('schedules.schedule')}
          <ScheduleText task={task} />
        </span>
        <LastRun task={task} />
        {!(task.waits && isEventTask(task)) && <span>{t('schedules.next') + (offLabel || next)}</span>}
        {task.waits && (
          <span className="ui-tone--warning">
            {t(`schedules.waits.${task.waits === 'account' && !task.account ? 'signIn' : task.waits}`, {
              account: task.account ?? '',
            })}
          </span>
        )}
        {task.runCount > 0 && <span>{t('schedules.runCount', { n: task.runCount })}</span>}
      </div>
      <Buttons task={task} isHistoryOpen={isHistoryOpen} />
      {isHistoryOpen && <RunHistory task={task} />}
    </article>
  )
})

function ScheduleText({ task }: { task: ScheduledTask }) {
  const t = useText()
  // A task not driven by time shows its kind with its trigger spec, or the text for any if the
  // spec is empty.
  if (task.triggerKind !== 'time')
    return (
      <>
        {t('common.labelled', { label: t(`schedules.kind.${task.triggerKind}`), text: '' })}
        {task.triggerSpec ? <code>{task.triggerSpec}</code> : t('schedules.kind.any')}
      </>
    )
  if (task.scheduleKind !== 'cron') return t(`schedules.kind.${task.scheduleKind}`)
  const preset = presetOf(task.cronExpr)
  const cron = <code>{task.cronExpr || '—'}</code>
  if (preset === 'custom') return cron
  // No note is passed, so the split relies on the text still holding its {note} mark. That lets a
  // code element stand inside a translated text: 'Daily ({note})' would give 'Daily (' and ')'.
  const [before, after] = t('common.withNote', { text: t(`schedules.preset.${preset}`) }).split('{note}')
  return (
    <>
      {before}
      {cron}
      {after}
    </>
  )
}

function LastRun({ task }: { task: ListedTask }) {
  const t = useText()
  const run = task.lastRun
  // A completed run shows its time alone, and other states are added as a note. Without a run
  // there is no label, no tooltip and a muted dot.
  const label = run && t(`schedules.state.${run.state}`)
  const when = timeAgo(task.lastRunAtMs, Date.now(), t) || t('schedules.never')
  return (
    <span
      title={
        run ? `${formatDateTime(run.startedAtMs ?? run.finishedAtMs, task.timezone)} · ${label}` : undefined
      }
    >
      <span className={`ui-dot ${runTone(run)}`} />
      {t('schedules.last') +
        (label && run.state !== 'completed' ? t('common.withNote', { text: when, note: label }) : when)}
    </span>
  )
}

function Buttons({ task, isHistoryOpen }: { task: ScheduledTask; isHistoryOpen: boolean }) {
  const t = useText()
  const isReady = useIsReady()
  // A run of any task disables the run button on every card, whereas isBusy concerns just this
  // card's task.
  const isAnyRunning = scheduleStore((state) => !!state.status?.running)
  const isBusy = scheduleStore((state) => state.busyTaskId === task.id)
  // Used as the tooltip of the disabled edit button, since only cron tasks can be edited.
  const whyNoEdit = isEventTask(task) ? 'schedules.edit.notEvent' : 'schedules.edit.notOnce'
  return (
    <div className="ui-actions task-card__buttons">
      <Button
        size="sm"
        loading={isBusy}
        disabled={!isReady || isAnyRunning}
        title={isAnyRunning ? t('schedules.runNow.busy') : undefined}
        onClick={() => runTaskNow(task)}
      >
        {t('schedules.runNow')}
      </Button>
      <Button
        size="sm"
        variant="ghost"
        disabled={!isCronTask(task)}
        title={isCronTask(task) ? undefined : t(whyNoEdit)}
        onClick={() => openEditor(task)}
      >
        {t('schedules.edit')}
      </Button>
      <Button size="sm" variant="ghost" onClick={() => switchTask(task.id, !task.enabled)}>
        {t(task.enabled ? 'schedules.pause' : 'schedules.enable')}
      </Button>
      <Button size="sm" variant="ghost" aria-expanded={isHistoryOpen} onClick={() => toggleHistory(task.id)}>
        {t(isHistoryOpen ? 'schedules.history.hide' : 'schedules.history')}
      </Button>
      <Button size="sm" variant="danger-ghost" className="ui-end" onClick={() => deleteTask(task)}>
        {t('schedules.delete')}
      </Button>
    </div>
  )
}

function whyOff(task: ScheduledTask) {
  // The order counts: a recorded pause reason wins over a limit that has been reached. With
  // neither, a one-shot task has ran and another has ended. Ask only about a task that is off,
  // because an enabled one would get an answer too.
  return task.pausedReason ?? taskExhausted(task, Date.now()) ?? (isOneShotTimeTask(task) ? 'ran' : 'ended')
}

/*
 * Puts the schedule page together from settings, current activity, task cards, the inbox and a
 * folded advanced part. Mounting it starts followSchedules and the loading of models; the sections
 * then read scheduleStore themselves, so little is passed down. The page holds only which parts
 * are open and a ref to the inbox heading, because the activity card has to open the inbox and
 * scroll to it.
 */
import './schedule.css'
import { Timer } from 'lucide-react'
import { useDeferredValue, useEffect, useRef, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { isMotionReduced } from '../../base/isMotionReduced.ts'
import { Button } from '../../base/kit/Button.tsx'
import { Card } from '../../base/kit/Card.tsx'
import { LinkButton } from '../../base/kit/LinkButton.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { loadMissingModels } from '../modelAccess/models.ts'
import { EgressCard } from './EgressCard.tsx'
import { ScheduleTaskEditor } from './editor/ScheduleTaskEditor.tsx'
import { openEditor } from './editor/saveTask.ts'
import { FoldingHeading } from './FoldingHeading.tsx'
import { RunInbox } from './inbox/RunInbox.tsx'
import { DailyCapCard, MasterCard } from './ScheduleSettings.tsx'
import { ScheduleTaskCard } from './ScheduleTaskCard.tsx'
import { stopRun } from './scheduleActions.ts'
import { followSchedules, scheduleStore, useIsReady } from './scheduleStore.ts'

/** So many fill the page; the others are drawn after it has been shown. */
const FIRST_CARDS = 8

export function SchedulesPage() {
  const t = useText()
  // Only an explicit false counts, so no notice shows before the status has arrived. The dash
  // keeps the notice visible when no reason is given, as an empty string would hide it.
  const notReadyReason = scheduleStore(({ status }) =>
    status?.ready === false ? status.notReadyReason || '—' : '',
  )
  const [isInboxOpen, setInboxOpen] = useState(true)
  const [isAdvancedOpen, setAdvancedOpen] = useState(false)
  const inboxHeading = useRef<HTMLElement>(null)

  // Passed directly, so a function that it returns is run by React as the cleanup on unmount.
  useEffect(followSchedules, [])
  // The void drops the promise, because an effect may return nothing but a cleanup function.
  useEffect(() => void loadMissingModels(), [])

  function showInbox() {
    setInboxOpen(true)
    const behavior = isMotionReduced() ? 'instant' : 'smooth'
    // Waits for the next frame, so that a folded inbox can open before the scroll works out its
    // target.
    requestAnimationFrame(() => inboxHeading.current?.scrollIntoView({ behavior }))
  }

  return (
    <div className="schedules ui-stack">
      <MasterCard />
      <DailyCapCard />
      {notReadyReason && (
        <p className="ui-notice ui-tone--error" role="alert">
          {t('schedules.unavailable', { reason: notReadyReason })}
        </p>
      )}
      <Activity onShowInbox={showInbox} />
      <Tasks />
      <RunInbox ref={inboxHeading} isOpen={isInboxOpen} onToggle={setInboxOpen} />
      <FoldingHeading title={t('schedules.advanced')} isOpen={isAdvancedOpen} onToggle={setAdvancedOpen} />
      {isAdvancedOpen && <EgressCard />}
    </div>
  )
}

function Activity({ onShowInbox }: { onShowInbox(): void }) {
  const t = useText()
  const pending = scheduleStore((state) => state.status?.pendingPatches ?? 0)
  // Falls back to the id while the list is not loaded or does not hold the running task; undefined
  // means that nothing runs.
  const running = scheduleStore(({ status, tasks }) => {
    const taskId = status?.running?.taskId
    return tasks?.find(({ id }) => id === taskId)?.name ?? taskId
  })
  if (!running && pending === 0) return null
  return (
    <Card className="schedules__activity">
      {running && (
        <>
          <Timer className="ui-tone--accent" />
          <span className="ui-tone--accent">{t('schedules.running')}</span>
          <span className="ui-cut" title={running}>
            {running}
          </span>
        </>
      )}
      {running && pending > 0 && <span className="ui-tone--muted">·</span>}
      {pending > 0 && <LinkButton onClick={onShowInbox}>{t('schedules.pending', { n: pending })}</LinkButton>}
      {running && (
        <Button className="ui-end" variant="danger-ghost" size="sm" onClick={stopRun}>
          {t('schedules.stop')}
        </Button>
      )}
    </Card>
  )
}

function Tasks() {
  const t = useText()
  const isReady = useIsReady()
  const loaded = scheduleStore((state) => state.tasks)
  // In the render where the list arrives, the deferred value is still false, so 20 tasks give 8
  // cards; React then renders again in the background with true and draws all 20. If the list is
  // already there at mount, the value starts as true and nothing is cut.
  const tasks = useDeferredValue(loaded !== undefined) ? loaded : loaded?.slice(0, FIRST_CARDS)
  // Its key goes to the editor, so a form with another key mounts a fresh editor instead of
  // keeping the old input.
  const editing = scheduleStore((state) => state.editing)
  return (
    <>
      <header className="ui-heading">
        <h3>{t('schedules.tasks')}</h3>
        <Button
          className="ui-end"
          variant="primary"
          size="sm"
          disabled={!isReady}
          onClick={() => openEditor()}
        >
          {t('schedules.new')}
        </Button>
      </header>
      {tasks?.length === 0 && !editing && <Note>{t('schedules.empty')}</Note>}
      {editing && <ScheduleTaskEditor key={editing.key} start={editing.form} />}
      {tasks?.map((task) => (
        <ScheduleTaskCard key={task.id} task={task} />
      ))}
    </>
  )
}

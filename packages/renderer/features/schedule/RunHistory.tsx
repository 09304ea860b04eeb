/*
 * Lists the runs of one task and supplies the colour class for a run's state. The runs come from
 * the one history held in scheduleStore, while the task passed in only lends its time zone. The
 * parent must therefore draw the list only for the task whose history the store holds.
 */
import type { RunState, ScheduledRun, ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { formatDateTime } from '../../base/i18n/formatDateTime.ts'
import { useText } from '../../base/i18n/text.ts'
import { joinClasses } from '../../base/kit/joinClasses.ts'
import { LinkButton } from '../../base/kit/LinkButton.tsx'
import type { NoteTone } from '../../base/kit/Note.tsx'
import { formatCredits } from '../modelAccess/formatFigures.ts'
import { openInboxSession } from './scheduleActions.ts'
import { scheduleStore } from './scheduleStore.ts'

/**
 * A full Record, so a new RunState does not compile until it has a tone here. Through runTone,
 * failed becomes ui-tone--error, and null, meaning no run, becomes ui-tone--muted.
 */
const TONES: Record<RunState, NoteTone> = {
  running: 'accent',
  completed: 'success',
  failed: 'error',
  stalled: 'error',
  skipped: 'muted',
  interrupted: 'warning',
  cancelled: 'warning',
  timeout: 'warning',
  suspended: 'warning',
}

/** The class that colours a run's state. */
export const runTone = (run: { state: RunState } | null): string =>
  `ui-tone--${run ? TONES[run.state] : 'muted'}`

export function RunHistory({ task }: { task: ScheduledTask }) {
  const t = useText()
  const runs = scheduleStore((state) => state.history?.runs)
  // Undefined means that no runs are loaded and draws nothing; an empty list draws the text for an
  // empty history.
  if (!runs) return null
  return (
    <div className="run-history ui-note">
      {runs.length > 0
        ? runs.map((run) => <RunLine key={run.id} run={run} timezone={task.timezone} />)
        : t('schedules.history.empty')}
    </div>
  )
}

function RunLine({ run, timezone }: { run: ScheduledRun; timezone: string }) {
  const t = useText()
  // The text cell shows the first of these that is there: error, summary, skip reason, then a
  // dash. An error thus hides the summary, in the tooltip too.
  const { error, summary, skipReason, sessionId } = run
  return (
    <div>
      <span className={runTone(run)}>
        <span className="ui-dot" />
        {t(`schedules.state.${run.state}`)}
      </span>
      <span>{formatDateTime(run.startedAtMs ?? run.finishedAtMs, timezone)}</span>
      <span className="run-history__credits">{`${formatCredits(run.creditsUsed)} ${t('schedules.history.credits')}`}</span>
      <span
        className={joinClasses('ui-cut', !!error && 'ui-tone--error')}
        title={error || summary || undefined}
      >
        {error || summary || (skipReason ? t(`schedules.skip.${skipReason}`) : '—')}
      </span>
      {sessionId && (
        <LinkButton isQuiet onClick={() => openInboxSession(sessionId)}>
          {t('schedules.history.session')}
        </LinkButton>
      )}
    </div>
  )
}

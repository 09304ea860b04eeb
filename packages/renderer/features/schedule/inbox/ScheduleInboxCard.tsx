/*
 * Draws one report of a run as a card with its outcome, its text, the credits used and links to
 * the session and the archive. A table gives the outcome its tone and says whether the user has to
 * act. For a report with a pending change, an inner part loads the patch of the run, shows the
 * number of files and opens the review when the parent has chosen this card. After an attempt to
 * apply or discard, it loads the patch again.
 */
import type { PatchView } from '@larkspan/core/channels/schedule.ts'
import { asFailure, type Result } from '@larkspan/core/result.ts'
import type { InboxKind, ListedInboxItem } from '@larkspan/core/schedule/records.ts'
import { memo, useCallback, useEffect, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { useText } from '../../../base/i18n/text.ts'
import { timeAgo } from '../../../base/i18n/timeAgo.ts'
import { Badge, type Tone } from '../../../base/kit/Badge.tsx'
import { joinClasses } from '../../../base/kit/joinClasses.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { formatCredits } from '../../modelAccess/formatFigures.ts'
import { archiveItem, openSessionOf } from '../scheduleActions.ts'
import { scheduleStore } from '../scheduleStore.ts'
import { ChangeReview } from './ChangeReview.tsx'

/**
 * Holds both what a run can report and what can become of its change, since the badge shows
 * either. The Record type asks for an entry for each of them, so a new kind does not compile until
 * it has one here.
 */
const OUTCOMES: Record<
  InboxKind | NonNullable<ListedInboxItem['settledAs']>,
  { tone?: Tone; needsAction?: true }
> = {
  found: { tone: 'success' },
  no_finding: {},
  blocked_needs_approval: { tone: 'error', needsAction: true },
  budget_exhausted: { tone: 'warning', needsAction: true },
  stalled: { tone: 'error', needsAction: true },
  interrupted: { tone: 'warning', needsAction: true },
  failed: { tone: 'error', needsAction: true },
  pending_change: { tone: 'warning' },
  applied: { tone: 'success' },
  discarded: {},
  budget_warning: {},
}

interface CardProps {
  item: ListedInboxItem
  /** Its changes are open; those of one item at a time are. */
  isReviewed: boolean
  /**
   * Gets the id of the item to open its changes, and undefined to close them.
   */
  onReview(itemId: string | undefined): void
}

/**
 * memo spares the cards whose props are unchanged when the list is drawn again. That relies on a
 * stable onReview, which the state setter passed by RunInbox is.
 */
export const ScheduleInboxCard = memo((props: CardProps) => {
  const t = useText()
  const { item } = props
  // Shows the id of the task while the tasks are not loaded, or when this one is no longer among
  // them.
  const taskName = scheduleStore(
    ({ tasks }) => tasks?.find(({ id }) => id === item.taskId)?.name ?? item.taskId,
  )
  // What became of a change goes before the kind: a pending_change that was settled as applied has
  // the tone success and not warning.
  const outcome = item.settledAs ?? item.kind
  // A stored item may carry an outcome that the table lacks, whatever its type says. It then looks
  // like no_finding and is shown as the raw word, without asking for a text.
  const isKnown = outcome in OUTCOMES
  const { tone, needsAction } = isKnown ? OUTCOMES[outcome] : OUTCOMES.no_finding
  // Goes by the kind and not by the outcome, so the changes can still be opened after they were
  // settled.
  const hasChanges = item.kind === 'pending_change'

  return (
    <article
      className={joinClasses(
        'ui-card inbox-card ui-stack',
        !item.readAtMs && 'is-unread',
        needsAction && 'needs-action',
        hasChanges && !item.settledAs && 'has-changes',
      )}
    >
      <div className="inbox-card__head">
        <Badge tone={tone}>{isKnown ? t(`schedules.outcome.${outcome}`) : outcome}</Badge>
        {needsAction && <b className="ui-note ui-tone--error">{t('schedules.inbox.needsAction')}</b>}
        {item.stale === 1 && <Badge tone="warning">{t('schedules.inbox.catchUp')}</Badge>}
        {!item.readAtMs && <span className="ui-dot ui-tone--accent" />}
        <span className="ui-note ui-cut" title={taskName}>
          {taskName}
        </span>
        <span className="ui-note ui-end">{timeAgo(item.createdAtMs, Date.now(), t)}</span>
      </div>
      <b>{item.title}</b>
      {item.body && (
        <p className="ui-note inbox-card__body" title={item.body}>
          {item.body}
        </p>
      )}
      {hasChanges && <Changes {...props} />}
      <footer className="ui-actions">
        <LinkButton isQuiet onClick={() => openSessionOf(item)}>
          {t('schedules.inbox.openSession')}
        </LinkButton>
        <LinkButton isQuiet onClick={() => archiveItem(item.id)}>
          {t('schedules.inbox.archive')}
        </LinkButton>
        {item.creditsUsed !== null && (
          <span className="ui-note ui-end">
            {t('schedules.inbox.credits', { n: formatCredits(item.creditsUsed) })}
          </span>
        )}
      </footer>
    </article>
  )
})

/**
 * Loads the patch while its changes are still closed, because the link already tells the number of
 * files. A failure to load is shown only once the changes are opened.
 */
function Changes({ item: { id, runId }, isReviewed, onReview }: CardProps) {
  const t = useText()
  const [view, setView] = useState<Result<PatchView>>()
  // Tied to runId, so the effect below loads on mounting and again for another run, and the review
  // can call the same function. The old view stays until the new answer arrives, so an open review
  // is not taken down during the reload and keeps its outcome.
  const load = useCallback(() => void bridge.schedule.getPatch(runId).catch(asFailure).then(setView), [runId])
  useEffect(load, [load])

  return (
    <>
      <LinkButton aria-expanded={isReviewed} onClick={() => onReview(isReviewed ? undefined : id)}>
        {t(isReviewed ? 'schedules.inbox.hideChanges' : 'schedules.inbox.showChanges')}
        {view?.ok && ` ${t('schedules.review.files', { n: view.files.length })}`}
      </LinkButton>
      {isReviewed && !view && <Note>{t('schedules.review.loading')}</Note>}
      {isReviewed && view?.ok === false && (
        <Note tone="error">{t('schedules.review.loadFailed', { error: view.error })}</Note>
      )}
      {isReviewed && view?.ok && <ChangeReview runId={runId} view={view} onSettled={load} />}
    </>
  )
}

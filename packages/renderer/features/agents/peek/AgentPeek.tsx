/** One background run in place of the inbox: what it waits for, what it has changed, and what it said last. */
import { type AgentRunRecord, isActive, isFinished } from '@larkspan/core/unattended/agentRun.ts'
import { ArrowLeft, CircleStop } from 'lucide-react'
import { useText } from '../../../base/i18n/text.ts'
import { timeAgo } from '../../../base/i18n/timeAgo.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { PanelNote } from '../../../base/kit/PanelNote.tsx'
import { useNow } from '../../../base/kit/useNow.ts'
import { MarkdownView } from '../../../base/markdown/MarkdownView.tsx'
import { attachAgent } from '../../chat/columnStore.ts'
import { formatCredits } from '../../modelAccess/formatFigures.ts'
import { folderName } from '../inbox/buildAgentItems.ts'
import { runLook } from '../looks.ts'
import { openConversation } from '../openConversation.ts'
import { StatusBadge } from '../StatusBadge.tsx'
import { type RunView, useRun } from '../useRun.ts'
import { PatchReview } from './PatchReview.tsx'
import { PendingDecision } from './PendingDecision.tsx'
import { archiveRun, retryRun } from './runActions.ts'

/**
 * `run` travels beside `view` because `view.run` is undefined until the first answer; `AgentPeek`
 * checks that once for both parts below.
 */
interface RunProps {
  run: AgentRunRecord
  view: RunView
}

/**
 * Calls `useRun` once and hands the same `view` down, so that one `isBusy` locks the buttons of
 * every part together. Without a run there are two cases: no answer yet, which shows the loading
 * text, and `isGone`, which shows that it has finished. If the run vanishes after it was shown,
 * `useRun` keeps the last record and the details stay.
 */
export function AgentPeek({ sessionId, onBack }: { sessionId: string; onBack(): void }) {
  const t = useText()
  const view = useRun(sessionId)
  const { run } = view
  return (
    <div className="side-view">
      <div className="agents-bar">
        <Button
          variant="ghost"
          size="sm"
          icon={<ArrowLeft />}
          aria-label={t('agents.peek.close')}
          onClick={onBack}
        >
          {t('agents.peek.title')}
        </Button>
        {run && <StatusBadge look={runLook(run)} />}
      </div>
      <div className="side-view__scroll">
        {run ? (
          <RunDetails run={run} view={view} />
        ) : (
          <PanelNote>{t(view.isGone ? 'agents.peek.finished' : 'agents.loading')}</PanelNote>
        )}
      </div>
      {run && <RunButtons run={run} view={view} onBack={onBack} />}
    </div>
  )
}

/**
 * The decision card is keyed by `decisionId`, so the next decision of the same run mounts a new
 * card and takes over no local state from the one before.
 */
function RunDetails({ run, view }: RunProps) {
  const t = useText()
  const now = useNow()
  const { state, pending, creditsUsed } = run
  // Entries may be empty or false and are filtered out before the join: with 0 credits the line
  // has two parts and one separator, not a dangling third. A path without a folder name falls back
  // to the text for the workspace root.
  const facts = [
    folderName(run.projectPath) || t('agents.background.workspaceRoot'),
    timeAgo(run.updatedAt, now, t),
    creditsUsed > 0 && t('agents.peek.credits', { n: formatCredits(creditsUsed) }),
  ]
  // The run's own error comes before the general text about an interruption. With neither, the
  // value is falsy and no notice is drawn.
  const warning = run.error || (state === 'interrupted' && t('agents.peek.interrupted'))
  return (
    <div className="agent-peek ui-stack">
      <header className="ui-stack">
        <h2 title={run.prompt}>{run.title || run.prompt}</h2>
        <Note>{facts.filter(Boolean).join(' · ')}</Note>
      </header>
      {warning && <p className="ui-notice ui-tone--warning">{warning}</p>}
      {pending && <PendingDecision key={pending.decisionId} pending={pending} view={view} />}
      {state === 'review' && <PatchReview run={run} view={view} />}
      <section className="ui-stack">
        <header className="ui-heading">
          <h3>{t('agents.peek.latest')}</h3>
        </header>
        <div className="agent-peek__output">
          <div className="agent-peek__text">
            <MarkdownView text={run.lastOutput.trim() || run.error || t('agents.peek.empty')} />
          </div>
        </div>
      </section>
    </div>
  )
}

/**
 * What is offered follows the run: an active one can be stopped, and a finished one can be opened,
 * retried or archived once it is `attachable`; until then a note stands in place of those buttons.
 * Archiving goes back only after it has succeeded, since a rejection skips `onBack` and ends as a
 * toast in `act`.
 */
function RunButtons({ run, view, onBack }: RunProps & { onBack(): void }) {
  const t = useText()
  const { sessionId } = run
  const { act, isBusy, canAttach, attachable } = view
  // These buttons share `isBusy`, so a second request cannot be started from here while one is
  // under way.
  const button = (label: string, onClick: () => unknown) => (
    <Button size="sm" disabled={isBusy} onClick={onClick}>
      {label}
    </Button>
  )
  // Builds a click handler that closes the peek first and then shows the session elsewhere. It
  // does not pass through `act`, so the view does not turn busy and the result of `show` is not
  // awaited.
  const leaveFor = (show: (sessionId: string) => unknown) => () => {
    onBack()
    show(sessionId)
  }
  return (
    <footer className="agents-footer ui-actions">
      {isActive(run) && (
        <Button size="sm" icon={<CircleStop />} disabled={isBusy} onClick={view.stop}>
          {t('agents.peek.stop')}
        </Button>
      )}
      {canAttach && button(t('agents.panel.open'), leaveFor(attachAgent))}
      {isFinished(run) && attachable && (
        <>
          {button(t('agents.peek.openSession'), leaveFor(openConversation))}
          {run.state !== 'done' && button(t('agents.peek.retry'), () => act(() => retryRun(run)))}
          {button(t('agents.peek.archive'), () => act(() => archiveRun(sessionId).then(onBack)))}
        </>
      )}
      {isFinished(run) && !attachable && <Note>{t('agents.peek.finalizing')}</Note>}
    </footer>
  )
}

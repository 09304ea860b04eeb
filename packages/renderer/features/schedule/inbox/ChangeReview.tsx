/** What a run has changed in its copy, file by file, with the choice to apply it or to discard it. */
import type { AppliedPatch, PatchView } from '@larkspan/core/channels/schedule.ts'
import { asFailure } from '@larkspan/core/result.ts'
import type { PatchFile } from '@larkspan/core/unattended/runPatch.ts'
import { useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { DiffView } from '../../../base/diff/DiffView.tsx'
import { formatDateTime } from '../../../base/i18n/formatDateTime.ts'
import { useText } from '../../../base/i18n/text.ts'
import { askToConfirm } from '../../../base/kit/askToConfirm.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { PathLabel } from '../../../base/kit/PathLabel.tsx'

const DIFF_HEIGHT = 320
/**
 * Looked up by the kind that FileRow works out.
 */
const TONES = { added: 'success', deleted: 'error', modified: 'warning' }

interface ChangeReviewProps {
  runId: string
  view: PatchView
  /**
   * Called after each attempt to apply or discard, a failed one too, but not when the user
   * declines the question.
   */
  onSettled(): void
}

/**
 * Lists the changed files and offers the two choices for as long as the change is open. What
 * happened comes from two sources: outcome for an attempt made here, and view.appliedAtMs for a
 * change that was handled earlier. The result of an apply made here is shown in place of the
 * general note.
 */
export function ChangeReview({ runId, view, onSettled }: ChangeReviewProps) {
  const t = useText()
  // A single path, so opening one file closes the one before.
  const [openPath, setOpenPath] = useState<string>()
  const [busy, setBusy] = useState<'apply' | 'discard'>()
  // Replaced as a whole by each attempt, so an old error does not stay beside a later success.
  const [outcome, setOutcome] = useState<{ error?: string; applied?: AppliedPatch; isDiscarded?: true }>({})
  const { error, applied, isDiscarded } = outcome
  // An apply that reports keptPending as true leaves the change open, and the buttons stay below
  // its result. The comparison with false is needed because the value is undefined before any
  // apply, which must not count as settled.
  const isSettled = isDiscarded || applied?.keptPending === false || view.appliedAtMs !== null

  async function apply() {
    setBusy('apply')
    // A rejected call becomes a failed answer here, so finish runs in either case and the button
    // does not keep loading.
    const answer = await bridge.schedule.applyPatch(runId).catch(asFailure)
    // A failed answer is used as the outcome itself, for the error it carries.
    finish(answer.ok ? { applied: answer } : answer)
  }

  async function discard() {
    // Asked before busy is set, so declining leaves everything as it was.
    if (!(await askToConfirm(t('schedules.review.discard'), t('schedules.review.confirmDiscard')))) return
    setBusy('discard')
    const answer = await bridge.schedule.discardPatch(runId).catch(asFailure)
    finish(answer.ok ? { isDiscarded: true } : answer)
  }

  // The common end of both actions. It runs for failures too, so the buttons are free for another
  // try and the parent can load the patch again in case its state has changed.
  function finish(next: typeof outcome) {
    setBusy(undefined)
    setOutcome(next)
    onSettled()
  }

  return (
    <div className="change-review ui-stack">
      <header className="ui-heading">
        <h3>{t('schedules.review.title')}</h3>
        <span className="ui-note">{t('schedules.review.files', { n: view.files.length })}</span>
        <span className="ui-note">
          <span className="ui-tone--success">+{view.stats.added}</span>{' '}
          <span className="ui-tone--error">−{view.stats.removed}</span>
        </span>
        <span className="ui-note ui-cut ui-end" title={view.workspace}>
          {view.workspace && t('schedules.review.workspace', { path: view.workspace })}
        </span>
      </header>
      <Note>{view.files.length === 0 && t('schedules.review.noFiles')}</Note>
      <div>
        {view.files.map((file) => (
          <FileRow key={file.path} file={file} isOpen={file.path === openPath} onOpen={setOpenPath} />
        ))}
      </div>
      <Note tone="error">{error}</Note>
      {applied && <ApplyResult {...applied} />}
      {isSettled && !applied && (
        <Note>
          {isDiscarded
            ? t('schedules.review.discarded')
            : t('schedules.review.handled', { time: formatDateTime(view.appliedAtMs) })}
        </Note>
      )}
      {!isSettled && (
        <>
          <div className="ui-actions">
            <Button variant="primary" size="sm" loading={busy === 'apply'} onClick={apply}>
              {t('schedules.review.apply')}
            </Button>
            <Button variant="danger-ghost" size="sm" loading={busy === 'discard'} onClick={discard}>
              {t('schedules.review.discard')}
            </Button>
          </div>
          <Note>{t('schedules.review.note')}</Note>
        </>
      )}
    </div>
  )
}

interface FileRowProps {
  file: PatchFile
  isOpen: boolean
  /**
   * Gets the path to open, or undefined when the open file is clicked again.
   */
  onOpen(path: string | undefined): void
}

/**
 * One file as a button that opens its diff below it. The diff is mounted only while the row is
 * open, so a long list of files draws at most one.
 */
function FileRow({ file: { path, before, after }, isOpen, onOpen }: FileRowProps) {
  const t = useText()
  // Null means that the file does not exist on that side. An empty text is not null, so a file
  // that was emptied counts as modified and not as deleted.
  const kind = (before === null && 'added') || (after === null && 'deleted') || 'modified'
  return (
    <>
      <button
        type="button"
        className="row"
        aria-expanded={isOpen}
        onClick={() => onOpen(isOpen ? undefined : path)}
      >
        <span className={`ui-note ui-tone--${TONES[kind]}`}>{t(`schedules.review.${kind}`)}</span>
        <PathLabel path={path} />
        <span className="ui-note">
          {t(isOpen ? 'schedules.review.hideDiff' : 'schedules.review.showDiff')}
        </span>
      </button>
      {isOpen && (
        <DiffView
          before={before ?? ''}
          after={after ?? ''}
          path={path}
          title={path}
          maxHeight={DIFF_HEIGHT}
        />
      )}
    </>
  )
}

/**
 * With nothing skipped, one note is enough. Otherwise each skipped path is listed with its reason,
 * and if the change is still pending a last note says so: with 3 applied and 1 skipped it speaks
 * of the rest, with 0 applied of the whole.
 */
function ApplyResult({ applied, skipped, keptPending }: AppliedPatch) {
  const t = useText()
  if (skipped.length === 0) return <Note tone="success">{t('schedules.review.applied', { applied })}</Note>
  return (
    <>
      <Note tone="warning">{t('schedules.review.appliedSome', { applied, skipped: skipped.length })}</Note>
      <ul className="ui-note ui-tone--warning">
        {skipped.map(({ path, reason }) => (
          <li key={path}>{t('common.labelled', { label: path, text: reason })}</li>
        ))}
      </ul>
      <Note tone="warning">
        {keptPending && t(applied > 0 ? 'schedules.review.restPending' : 'schedules.review.keptPending')}
      </Note>
    </>
  )
}

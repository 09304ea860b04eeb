/** A run's changes, file by file. All are ticked at first; what appears in the list later is not. */
import type { AgentRunRecord } from '@larkspan/core/unattended/agentRun.ts'
import type { PatchFile } from '@larkspan/core/unattended/runPatch.ts'
import { TriangleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { DiffView } from '../../../base/diff/DiffView.tsx'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { PathLabel } from '../../../base/kit/PathLabel.tsx'
import type { RunView } from '../useRun.ts'
import { applyChanges, discardChanges, openCopy } from './runActions.ts'

const DIFF_HEIGHT = 180

/**
 * Applying runs in a circle: the ticked paths go to `applyChanges`, its answer lands in `result`,
 * and that makes the effect fetch the patch again, so the list shows what is left. If the request
 * is refused, `setResult` is skipped, `act` shows the error, and list and ticks stay as they were.
 */
export function PatchReview({ run, view: { act, isBusy } }: { run: AgentRunRecord; view: RunView }) {
  const t = useText()
  const { sessionId, isolationKind: kind } = run
  const [files, setFiles] = useState<PatchFile[]>([])
  const [isUnreadable, setUnreadable] = useState(false)
  // Undefined until the first readable patch, which is not the same as an empty list: that means
  // the user has unticked everything.
  const [ticked, setTicked] = useState<string[]>()
  const [result, setResult] = useState<Awaited<ReturnType<typeof applyChanges>>>()
  // Derived from the current files, so a ticked path that has left the list no longer counts. With
  // `a` and `b` ticked and the files now `b` and `c`, `paths` is just `b` and `isAll` is false (1
  // of 2). Ticking a box builds on `paths`, which also drops such leftovers from the state.
  const selected = files.filter(({ path }) => ticked?.includes(path))
  const paths = selected.map(({ path }) => path)
  // A file whose `after` is null would be deleted by applying; the count feeds both the warning
  // and the label of the button.
  const deletions = selected.filter(({ after }) => after === null).length
  // Also true for an empty list (0 of 0), but the link that uses it is hidden then.
  const isAll = selected.length === files.length

  useEffect(() => {
    // With nothing remaining there is no patch left to fetch. On the first pass `result` is
    // undefined, so the comparison fails and the fetch goes ahead.
    if (result?.remaining === 0) return
    void bridge.agents
      .getPatch(sessionId)
      .catch(ignoreFailure)
      .then((answer) => {
        // A refusal and a missing answer are treated alike: the list is emptied and the warning
        // appears. The ticks are not touched, so they still hold if a later fetch succeeds.
        setUnreadable(!answer?.ok)
        setFiles(answer?.ok ? answer.files : [])
        // `??` fills in the ticks only while they are undefined. An empty array is not nullish, so
        // "select none" survives a new fetch.
        if (answer?.ok) setTicked((before) => before ?? answer.files.map(({ path }) => path))
      })
  }, [sessionId, result])

  return (
    <section className="ui-stack" aria-label={t('agents.peek.review')}>
      <header className="ui-heading">
        <h3>{t('agents.peek.review')}</h3>
        <span className="ui-note">{`· ${t('agents.peek.files')} ${run.changedFiles ?? 0}`}</span>
      </header>
      <Note>{t('agents.peek.reviewHint')}</Note>
      <div className="ui-actions">
        {files.length > 0 && (
          <LinkButton onClick={() => setTicked(isAll ? [] : files.map(({ path }) => path))}>
            {t(isAll ? 'agents.peek.selectNone' : 'agents.peek.selectAll')}
          </LinkButton>
        )}
        {kind && (
          <span className="ui-note ui-end" title={run.isolationNote}>
            {t('agents.peek.isolation', { kind })}
          </span>
        )}
      </div>
      {isUnreadable && <p className="ui-notice ui-tone--warning">{t('agents.peek.patchUnavailable')}</p>}
      {files.map((file) => (
        <ChangedFile
          key={file.path}
          file={file}
          isTicked={paths.includes(file.path)}
          onTick={(isOn) =>
            setTicked(isOn ? [...paths, file.path] : paths.filter((path) => path !== file.path))
          }
        />
      ))}
      {deletions > 0 && (
        <Note tone="warning" icon={<TriangleAlert />}>
          {t('agents.peek.deleteWarning', { n: deletions })}
        </Note>
      )}
      {result && result.remaining > 0 && (
        <div className="ui-notice ui-tone--warning" role="status">
          {result.skipped.length > 0 && <div>{t('agents.peek.applyConflicts')}</div>}
          {result.skipped.map(({ path, reason }) => (
            <div key={path}>{t('common.labelled', { label: path, text: reason })}</div>
          ))}
          <div>{t('agents.peek.applyRemaining', { n: result.applied, remaining: result.remaining })}</div>
        </div>
      )}
      <div className="ui-actions ui-pinned">
        <Button
          variant="primary"
          size="sm"
          loading={isBusy}
          disabled={paths.length === 0}
          onClick={() => act(() => applyChanges(sessionId, paths).then(setResult))}
        >
          {t('agents.peek.applySelected', { n: paths.length })}
          {deletions > 0 && ` · ${t('agents.peek.applyDeletes', { n: deletions })}`}
        </Button>
        <Button size="sm" disabled={isBusy} onClick={() => act(() => discardChanges(sessionId))}>
          {t('agents.peek.discard')}
        </Button>
        {run.worktreePath && (
          <LinkButton isQuiet disabled={isBusy} onClick={() => act(() => openCopy(sessionId))}>
            {t('agents.worktree.open')}
          </LinkButton>
        )}
      </div>
    </section>
  )
}

/**
 * The row keeps no tick of its own; `PatchReview` holds the state and passes it back as
 * `isTicked`.
 */
interface ChangedFileProps {
  file: PatchFile
  isTicked: boolean
  onTick(isTicked: boolean): void
}

/**
 * A side that is null goes to the diff as empty text, so an added file reads as all new and a
 * deleted one as all removed.
 */
function ChangedFile({ file, isTicked, onTick }: ChangedFileProps) {
  const t = useText()
  const { path, before, after } = file
  // `kind` becomes the end of a text key below, so a new kind in `changeOf` also needs its text
  // under `agents.peek.kind`.
  const [kind, tone] = changeOf(file)
  return (
    <div className="agent-peek__file ui-stack">
      <label className="ui-check-label">
        <input
          type="checkbox"
          className="ui-check"
          checked={isTicked}
          onChange={(event) => onTick(event.target.checked)}
        />
        <PathLabel path={path} />
        <span className={`ui-note ui-end ui-tone--${tone}`}>{t(`agents.peek.kind.${kind}`)}</span>
      </label>
      <DiffView
        compact
        showHeader={false}
        path={path}
        before={before ?? ''}
        after={after ?? ''}
        maxHeight={DIFF_HEIGHT}
      />
    </div>
  )
}

/**
 * Null means that the file does not exist on that side, while an empty string is a file without
 * content: from `x` to an empty string is modified, from `x` to null is deleted, and from null to
 * `x` is added. A file that is null on both sides counts as deleted, because `after` is tested
 * first.
 */
function changeOf({ before, after }: PatchFile) {
  if (after === null) return ['deleted', 'error'] as const
  return before === null ? (['added', 'success'] as const) : (['modified', 'warning'] as const)
}

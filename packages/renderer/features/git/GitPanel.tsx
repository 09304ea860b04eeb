import './git.css'
import type { PendingGitOp, RepoView } from '@larkspan/core/git/repository.ts'
import { GitBranch, RefreshCw } from 'lucide-react'
import { useEffect } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { PanelHeader } from '../../base/kit/PanelHeader.tsx'
import { useFocusRefresh } from '../../base/kit/useFocusRefresh.ts'
import { readLastChanges } from '../chat/turn/lastChanges.ts'
import { turnStore } from '../chat/turn/turnStore.ts'
import { baseName } from '../editor/paths.ts'
import { GitChanges } from './changes/GitChanges.tsx'
import { GitCommitBox } from './changes/GitCommitBox.tsx'
import { GitCheckpoints } from './checkpoints/GitCheckpoints.tsx'
import { GitConflicts } from './conflicts/GitConflicts.tsx'
import { gitStore } from './gitStore.ts'
import { NoRepository } from './NoRepository.tsx'
import { refreshAll } from './refresh.ts'
import { GitRemoteBar } from './remote/GitRemoteBar.tsx'
import { abortOp, continueOp } from './remote/remoteActions.ts'
import { GitReview } from './review/GitReview.tsx'
import { branchName, statusCounts, statusTooltip } from './statusTexts.ts'

export function GitPanel() {
  const t = useText()
  const folder = gitStore((state) => state.queryDir)
  const repo = gitStore((state) => state.repo)
  const reviewError = turnStore(({ lastChanges }) => (lastChanges?.ok === false ? lastChanges.error : ''))
  const error = gitStore((state) => state.error || reviewError)
  useEffect(() => {
    if (folder) showAfresh()
  }, [folder])
  useFocusRefresh(refreshAll, [folder])

  function refreshByHand() {
    gitStore.setState({ error: '', checkpointNotice: null })
    showAfresh()
  }

  return (
    <>
      <PanelHeader
        title={t('git.panel.title')}
        actions={[{ icon: <RefreshCw />, tooltip: t('git.panel.refresh'), onClick: refreshByHand }]}
      />
      <div className="side-view git-panel">
        {repo ? <Repository repo={repo} /> : <NoRepository />}
        {error && (
          <p key={error} ref={keepFocusInView} className="ui-notice ui-tone--error git-notice" role="alert">
            {error}
          </p>
        )}
      </div>
    </>
  )
}

/** As the `ref` of what takes room from the list: the button that was pressed stays in sight, to be pressed again. */
function keepFocusInView(notice: HTMLElement | null): void {
  // The button was busy until now, and gets the keyboard back a moment later.
  requestAnimationFrame(() => {
    const focused = document.activeElement
    if (notice?.parentElement?.contains(focused)) focused?.scrollIntoView({ block: 'nearest' })
  })
}

/** "Later" means until the panel is opened or refreshed again. */
function showAfresh(): void {
  gitStore.setState({ postponedTurn: null })
  void refreshAll()
  void readLastChanges()
}

function Repository({ repo }: { repo: RepoView }) {
  const t = useText()
  const { status } = repo
  return (
    <>
      {repo.pendingOp && <PendingOperation op={repo.pendingOp} />}
      <div className="git-branch" title={statusTooltip(status, t)}>
        <GitBranch />
        <span className="ui-cut">{branchName(status, t)}</span>
        <span>{statusCounts(status)}</span>
      </div>
      <div className="side-view__scroll">
        {!repo.projectIsRepoRoot && <ScopeNote repo={repo} />}
        <GitRemoteBar status={status} />
        <GitReview />
        <GitConflicts repo={repo} />
        <GitCheckpoints />
        <GitChanges entries={status.entries} />
        <GitCommitBox entries={status.entries} />
      </div>
    </>
  )
}

function PendingOperation({ op }: { op: PendingGitOp }) {
  const t = useText()
  const busy = gitStore((state) => state.busy || state.remoteBusy)
  return (
    <div className="git-operation ui-stack">
      <b>{op.label}</b>
      <Note>{t(op.canContinue ? 'git.panel.pendingOp.hint' : 'git.panel.pendingOp.hintNoContinue')}</Note>
      <div className="ui-actions">
        {op.canContinue && (
          <Button variant="primary" size="sm" disabled={busy} onClick={continueOp}>
            {op.continueLabel}
          </Button>
        )}
        <Button size="sm" disabled={busy} onClick={() => abortOp(op.abortLabel)}>
          {op.abortLabel}
        </Button>
      </div>
    </div>
  )
}

/** Warns that the panel acts on more than the project. */
function ScopeNote({ repo }: { repo: RepoView }) {
  const t = useText()
  return (
    <div className="git-section">
      <Note tone="warning">
        {t('git.panel.scope.root', { root: repo.repoRoot })}
        {t('git.panel.scope.subdir', { name: baseName(repo.projectDir) })}
        {repo.outsideWorkspace && t('git.panel.scope.outside', { ws: repo.workspaceRoot })}{' '}
        {t('git.panel.scope.tail')}
      </Note>
    </div>
  )
}

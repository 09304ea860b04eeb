/** Keeps git's state in step with the project, its files and the agent's turns, whether or not the panel shows. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { type TurnState, turnStore } from '../chat/turn/turnStore.ts'
import { editorStore, onFileSaved } from '../editor/editorStore.ts'
import { gitStore, switchFolder } from './gitStore.ts'
import { followWritten, takeBackWritten } from './keepWritten.ts'
import { loadCheckpoints, refresh, refreshAll, refreshRemote } from './refresh.ts'

const QUIET_MS = 500

export function followGit(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let hasRepoMoved = false
  function afterFilesChange() {
    clearTimeout(timer)
    timer = setTimeout(() => {
      void refresh().then(hasRepoMoved ? refreshRemote : undefined)
      hasRepoMoved = false
    }, QUIET_MS)
  }

  function afterRepoMoves() {
    hasRepoMoved = true
    afterFilesChange()
  }

  followProject()
  return joinStops(
    () => clearTimeout(timer),
    followWritten(),
    editorStore.subscribe(followProject),
    onFileSaved(afterFilesChange),
    bridge.project.onFsChanged(afterFilesChange),
    bridge.ai.onFileChanged(afterFilesChange),
    bridge.git.onChanged(afterRepoMoves),
    bridge.git.onCheckpointRecorded(() => {
      // It may name the newest checkpoint as the way back from a restore.
      gitStore.setState({ checkpointNotice: null })
      void loadCheckpoints()
    }),
    bridge.git.onCheckpointFailed(({ error }) => showToast(t('git.checkpoint.failed', { detail: error }))),
    turnStore.subscribe((now, before) => {
      // What the user has made of one turn's changes says nothing about another's.
      if (turnOf(now) !== turnOf(before)) gitStore.setState({ dropped: new Set(), applyOutcome: null })
    }),
  )
}

const turnOf = ({ lastChanges }: TurnState) => lastChanges?.ok && lastChanges.review.userMessageId

function followProject(): void {
  const folder = editorStore.getState().project?.path ?? ''
  if (folder === gitStore.getState().queryDir) return
  switchFolder(folder)
  void takeBackWritten()
  void refreshAll()
}

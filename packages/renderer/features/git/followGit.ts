/** Keeps git's state in step with the project, its files and the agent's turns, whether or not the panel shows. */
import { roreruzOZI } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { aiStore } from '../chat/aiStore.ts'
import { turnStore } from '../chat/turn/turnStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import { gitStore, switchFolder } from './gitStore.ts'
import { loadCheckpoints, refresh, refreshAll, refreshRemote } from './refresh.ts'
import { loadReview } from './review/loadReview.ts'

const QUIET_MS = 500
const FILE_SAVED = 'pelorand:file-saved'

export function followGit(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let hasRepoMoved = false
  function afterFilesChange() {
    clearTimeout(timer)
    timer = setTimeout(() => {
      void refresh().then(hasRepoMoved ? refreshRemote : undefined)
      hasRepoMoved = false
      // A hunk may have been taken back in the chat.
      if (gitStore.getState().review) void loadReview()
    }, QUIET_MS)
  }

  function afterRepoMoves() {
    hasRepoMoved = true
    afterFilesChange()
  }

  followProject()
  globalThis.addEventListener?.(FILE_SAVED, afterFilesChange)
  const stops = [
    () => globalThis.removeEventListener?.(FILE_SAVED, afterFilesChange),
    () => clearTimeout(timer),
    editorStore.subscribe(followProject),
    roreruzOZI.project.onFsChanged(afterFilesChange),
    roreruzOZI.ai.onFileChanged(afterFilesChange),
    roreruzOZI.git.onChanged(afterRepoMoves),
    roreruzOZI.git.onCheckpointRecorded(() => {
      // It may name the newest checkpoint as the way back from a restore.
      gitStore.setState({ checkpointNotice: null })
      void loadCheckpoints()
    }),
    roreruzOZI.git.onCheckpointFailed(({ error }) =>
      showToast(t('git.checkpoint.failed', { detail: error })),
    ),
    turnStore.subscribe((now, before) => before.running && now.running !== before.running && loadReview()),
    aiStore.subscribe((now, before) => {
      const isOtherChat = now.currentSessionId !== before.currentSessionId
      if (isOtherChat) gitStore.setState({ review: null, applyOutcome: null })
      // A redo, or the end of a rewind, brings the last turn's changes back.
      const hasMoved = now.undoStack !== before.undoStack || now.rewindBarrier !== before.rewindBarrier
      if (isOtherChat || hasMoved) void loadReview()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

function followProject(): void {
  const folder = editorStore.getState().project?.path ?? ''
  if (folder === gitStore.getState().queryDir) return
  switchFolder(folder)
  void refreshAll()
}

/** Keeps the project's listing and the tabs in step with what other programs do to the files. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { bridge, onConnect } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { inTurn } from './disk.ts'
import { editorStore, readAgain } from './editorStore.ts'
import { baseName, isSameFile } from './paths.ts'

export function followDisk(): () => void {
  return joinStops(
    onConnect(lookAgain),
    bridge.project.onReencoded(({ note }) => showToast(note)),
    bridge.project.onFsChanged(({ structural, changed, removed, isGone }) => {
      const { openFiles, refreshProject, noteRemoval } = editorStore.getState()
      if (isGone !== undefined) editorStore.setState({ isProjectGone: isGone })
      if (structural) void refreshProject()
      for (const { id, dirty } of openFiles) {
        const isAmong = (paths: string[]) => paths.some((path) => isSameFile(path, id))
        // A file that was deleted and written again stands in both lists.
        if (isAmong(changed)) void inTurn(() => readAgain(id))
        else if (isAmong(removed) && dirty) void inTurn(() => lookForLost(id))
        else if (isAmong(removed)) noteRemoval(id)
      }
    }),
  )
}

/** For what was changed while the core was out of reach. */
function lookAgain(): void {
  const { openFiles, refreshProject } = editorStore.getState()
  void refreshProject()
  for (const { id } of openFiles) void inTurn(() => readAgain(id))
}

/** An edited tab whose file is gone has a banner, which shows only while the tab is active. */
async function lookForLost(id: string): Promise<void> {
  const isLost = () => editorStore.getState().staleFiles[id] === null
  const wasLost = isLost()
  await readAgain(id)
  if (!wasLost && isLost() && id !== editorStore.getState().activeFileId)
    showToast(t('editor.fileGone', { name: baseName(id) }))
}

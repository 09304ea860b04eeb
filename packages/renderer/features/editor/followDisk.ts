/** Keeps the project's listing and the tabs in step with what other programs do to the files. */
import { roreruzOZI } from '../../base/bridge.ts'
import { inTurn } from './disk.ts'
import { editorStore, readAgain } from './editorStore.ts'
import { isSameFile } from './paths.ts'

export function followDisk(): () => void {
  return roreruzOZI.project.onFsChanged(({ structural, changed, removed, isGone }) => {
    const { openFiles, refreshProject, noteRemoval } = editorStore.getState()
    if (isGone !== undefined) editorStore.setState({ isProjectGone: isGone })
    if (structural) void refreshProject()
    for (const { id, dirty } of openFiles) {
      const isAmong = (paths: string[]) => paths.some((path) => isSameFile(path, id))
      // A file that was deleted and written again stands in both lists.
      if (isAmong(changed)) void inTurn(() => readAgain(id))
      // With the whole project gone, an edited tab still knows what was on disk: by that a renamed folder is known.
      else if (isAmong(removed) && !(isGone && dirty)) noteRemoval(id)
    }
  })
}

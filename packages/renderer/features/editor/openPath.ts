/** Opens a file in its tab and puts the caret where it is wanted. */
import { makeStore } from '../../base/kit/makeStore.ts'
import { uncoverFiles } from './coverStore.ts'
import { inTurn, readForTab } from './disk.ts'
import { editorStore, findTab } from './editorStore.ts'

/** Both count from 1. */
export interface Place {
  line: number
  column?: number
}

/** The place that the editor still has to show; it may be loading when the wish comes. */
export const jumpStore = makeStore<{ jump?: { fileId: string; place?: Place } }>(() => ({}))

/** Answers false, after a toast, when the file cannot be read or is no text. */
export function openPath(path: string, place?: Place): Promise<boolean> {
  return inTurn(async () => {
    const tab = findTab(path)
    const text = tab?.dirty || tab?.readOnly ? tab.content : await readForTab(path)
    if (text === undefined) return false
    uncoverFiles()
    editorStore.getState().openFile(path, text)
    if (place) jumpTo(place)
    return true
  })
}

/** Gives the active tab the keyboard and, with a place, moves its caret there. */
export function jumpTo(place?: Place): void {
  const fileId = editorStore.getState().activeFileId
  uncoverFiles()
  if (fileId !== null) jumpStore.setState({ jump: { fileId, place } })
}

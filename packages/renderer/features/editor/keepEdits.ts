/** Hands what stands unsaved to the core process, in the pauses of typing. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { inPauses } from '../../base/kit/inPauses.ts'
import { whenLeft } from '../../base/kit/whenLeft.ts'
import { editorStore } from './editorStore.ts'
import { keepTexts } from './keptTexts.ts'
import { unsavedFiles } from './saveForClosing.ts'

const keepInPause = inPauses(() => keepEdits())

export function followEdits(): () => void {
  return joinStops(
    editorStore.subscribe((now, before) => {
      if (now.openFiles !== before.openFiles) keepEditsSoon()
    }),
    whenLeft(keepEdits),
  )
}

/** After each change to what is being edited. */
export function keepEditsSoon(): void {
  // What has been saved or given up leaves at once, or it would come back with a project that is opened right after.
  keepInPause(unsavedFiles().length > 0 ? undefined : 0)
}

/** Answers whether there is a copy of everything now; never rejects. */
export const keepEdits = (): Promise<boolean> =>
  keepTexts(
    unsavedFiles().map(({ filePath: path, content, savedContent }) => ({ path, content, savedContent })),
  )

/** Hands what stands unsaved to the core process, in the pauses of typing. */
import { editorStore } from './editorStore.ts'
import { keepTexts } from './keptTexts.ts'
import { unsavedFiles } from './saveForClosing.ts'

const PAUSE_MS = 500
/** Also while somebody types without a pause. */
const LONGEST_MS = 5_000

let timer: ReturnType<typeof setTimeout> | undefined
let dueBy: number | undefined

export function followEdits(): () => void {
  const stopFollowing = editorStore.subscribe((now, before) => {
    if (now.openFiles !== before.openFiles) keepEditsSoon()
  })
  window.addEventListener('pagehide', keepEdits)
  return () => {
    window.removeEventListener('pagehide', keepEdits)
    stopFollowing()
    clearTimeout(timer)
  }
}

/** After each change to what is being edited. */
export function keepEditsSoon(): void {
  dueBy ??= Date.now() + LONGEST_MS
  clearTimeout(timer)
  // What has been saved or given up leaves at once, or it would come back with a project that is opened right after.
  const pause = unsavedFiles().length > 0 ? PAUSE_MS : 0
  timer = setTimeout(keepEdits, Math.min(pause, dueBy - Date.now()))
}

/** Answers whether there is a copy of everything now; never rejects. */
export function keepEdits(): Promise<boolean> {
  clearTimeout(timer)
  dueBy = undefined
  return keepTexts(
    unsavedFiles().map(({ filePath: path, content, savedContent }) => ({ path, content, savedContent })),
  )
}

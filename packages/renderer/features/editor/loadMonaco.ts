/** Monaco is by far the largest piece of the page, so it comes after the first screen. */
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { preferences } from '../../base/state/preferences.ts'

/** Lets the first screen settle: reading Monaco holds the page for a moment. */
const PRELOAD_AFTER_MS = 400

export async function loadMonaco() {
  // Monaco reads its own texts (find box, context menu) once, as it loads.
  if (preferences.getState().language === 'zh-CN') await import('monaco-editor/nls/lang/zh-cn')
  return import('./monaco/createEditor.ts')
}

/** Loads it when the program is idle, so that the first file opens at once. */
export function preloadMonaco(): () => void {
  const timer = setTimeout(
    () => requestIdleCallback(() => loadMonaco().catch(ignoreFailure)),
    PRELOAD_AFTER_MS,
  )
  return () => clearTimeout(timer)
}

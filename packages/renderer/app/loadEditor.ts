/** Monaco is by far the largest piece of the page, so it comes after the first screen. */
import { ignoreFailure } from '../base/kit/ignoreFailure.ts'
import { preferences } from '../base/state/preferences.ts'

export async function loadEditor() {
  // Monaco reads its own texts (find box, context menu) once, as it loads.
  if (preferences.getState().language === 'zh-CN') await import('monaco-editor/nls/lang/zh-cn')
  return (await import('./createEditor.ts')).createEditor
}

/** Loads it as soon as the first screen is painted, so that a file that is opened then comes at once. */
export function preloadEditor(): () => void {
  const painted = new PerformanceObserver(() => {
    painted.disconnect()
    loadEditor().catch(ignoreFailure)
  })
  painted.observe({ type: 'largest-contentful-paint', buffered: true })
  return () => painted.disconnect()
}

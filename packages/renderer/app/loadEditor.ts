/** Monaco is by far the largest piece of the page, so it comes after the first screen. */
import type { Language } from '@larkspan/core/i18n/lookup.ts'
import { t } from '../base/i18n/text.ts'
import { askToConfirm } from '../base/kit/askToConfirm.ts'
import { ignoreFailure } from '../base/kit/ignoreFailure.ts'
import { showToast } from '../base/kit/showToast.ts'
import { preferences } from '../base/state/preferences.ts'
import { editorStore } from '../features/editor/editorStore.ts'
import { saveAndReload } from './saveAndReload.ts'

/** Monaco reads its own texts (find box, context menu) once, as it loads. */
let editorLanguage: Language | undefined

export async function loadEditor() {
  editorLanguage ??= preferences.getState().language
  if (editorLanguage === 'zh-CN') await import('monaco-editor/nls/lang/zh-cn')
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

/** After a change of language, since the loaded editor keeps the one before. */
export function offerReload(): () => void {
  return preferences.subscribe(async ({ language }, before) => {
    if (language === before.language || language === (editorLanguage ?? language)) return
    // With no file open there is nothing in the old language on the screen, and so nothing to ask.
    if (editorStore.getState().openFiles.length === 0) return showToast(t('app.reloadLater'))
    const question = t('app.reloadForLanguage')
    if (await askToConfirm(t('app.reload'), question, { isOffer: true })) await saveAndReload()
  })
}

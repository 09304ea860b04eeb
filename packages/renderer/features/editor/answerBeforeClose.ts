/**
 * The window closes only when every edit is on disk, or the user has given it up; and an agent at work stops only then.
 * Where nobody can be asked, the core process has a copy of what could not be saved.
 */

import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { askToConfirm } from '../../base/kit/askToConfirm.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { noteCommand } from '../../base/kit/typingPause.ts'
import { whyNotSaved } from './editorStore.ts'
import { keepEdits } from './keepEdits.ts'
import { saveEverything, saveForClosing, unsavedFiles } from './saveForClosing.ts'

/** `saveOthers` saves what else must outlive the window, and never fails. */
export function answerBeforeClose(saveOthers: () => Promise<unknown>): () => void {
  window.addEventListener('beforeunload', objectWhileUnsaved)
  const stopAnswering = bridge.app.onBeforeClose(async ({ mustGo, stopsAgent }) => {
    noteCommand()
    const { closeNow, keepOpen } = bridge.windowControls
    const noteAsking = () => keepOpen('asking').catch(ignoreFailure)
    if (mustGo) await saveEverything()
    else if (stopsAgent && !(await mayStopAgent(noteAsking))) return keepOpen('refused').catch(ignoreFailure)
    else if (!(await saveForClosing(noteAsking))) return refuse()
    await keepEdits()
    await saveOthers()
    // The window may be gone before the answer comes.
    await closeNow().catch(ignoreFailure)
  })
  return () => {
    window.removeEventListener('beforeunload', objectWhileUnsaved)
    stopAnswering()
  }
}

let openQuestion: Promise<boolean> | undefined

/** Who asks again to quit gets the question that is open: its one answer is for both. */
function mayStopAgent(onAsking: () => void): Promise<boolean> {
  onAsking()
  openQuestion ??= askToConfirm(t('app.stopAgent'), t('app.stopAgentQuestion')).finally(() => {
    openQuestion = undefined
  })
  return openQuestion
}

function refuse(): void {
  const names = unsavedFiles().map(({ fileName }) => fileName)
  const text = t('ai.file.saveFailedClose', { n: names.length })
  showToast(whyNotSaved(t('common.withNote', { text, note: names.join(t('common.listSeparator')) })))
  bridge.windowControls.keepOpen('refused').catch(ignoreFailure)
}

/** In a tab of the user's own browser nobody asks the page to save, so the browser has to ask the user. */
function objectWhileUnsaved(event: BeforeUnloadEvent): void {
  if (unsavedFiles().length > 0) event.preventDefault()
}

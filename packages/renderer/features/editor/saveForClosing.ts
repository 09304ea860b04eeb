/** Saving before a tab, the project or the window closes, and the way out where a file cannot be saved at all. */
import { t } from '../../base/i18n/text.ts'
import { askToConfirm } from '../../base/kit/askToConfirm.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { drafts, type UnsavedFile, unsavedDrafts } from './drafts.ts'
import { editorStore, findTab, onProjectSwitch, whyFileNotSaved } from './editorStore.ts'
import type { OpenFile } from './tabs.ts'

/** The text of each file when it last kept something from closing: only that text may be given up. */
const warnedOf = new Map<string, string>()
onProjectSwitch(() => warnedOf.clear())

export const unsavedFiles = (): UnsavedFile[] => [
  ...editorStore
    .getState()
    .openFiles.filter((tab) => tab.dirty)
    .map(asUnsaved),
  ...unsavedDrafts(),
]

/** Whatever it could not save is in `unsavedFiles` afterwards. */
export async function saveEverything(): Promise<void> {
  for (const draft of drafts) await draft.save()
  await editorStore.getState().saveAllDirty()
}

/** Answers whether the project or the window may close. `onAsking` hears that the user is being asked. */
export async function saveForClosing(onAsking?: () => void): Promise<boolean> {
  await saveEverything()
  return mayGiveUp(unsavedFiles(), onAsking)
}

export async function closeFileSaveIfDirty(id: string): Promise<void> {
  await editorStore.getState().saveAllDirty(id)
  const tab = findTab(id)
  if (!tab?.dirty) editorStore.getState().closeFile(id)
  // A stale tab's banner tells why it stays.
  else if (!(await mayGiveUp([asUnsaved(tab)])) && !(tab.id in editorStore.getState().staleFiles))
    showToast(whyFileNotSaved(t('editor.tabKeptOpen', { name: tab.fileName })))
}

const asUnsaved = (tab: OpenFile): UnsavedFile => ({
  ...tab,
  isStale: tab.id in editorStore.getState().staleFiles,
  giveUp: () => editorStore.getState().closeFile(tab.id),
})

/** The first failure only refuses. When the user closes again they are asked, and a yes drops these edits. */
async function mayGiveUp(files: UnsavedFile[], onAsking?: () => void): Promise<boolean> {
  if (files.length === 0) return true
  const wasWarned = files.every(({ id, content }) => warnedOf.get(id) === content)
  for (const { id, content } of files) warnedOf.set(id, content)
  if (!wasWarned) return false

  onAsking?.()
  const names = files.map(({ fileName }) => fileName).join(t('common.listSeparator'))
  if (!(await askToConfirm(t('editor.closeUnsaved'), t('editor.closeUnsavedQuestion', { names }))))
    return false
  for (const file of files) file.giveUp()
  return true
}

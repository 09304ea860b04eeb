/** Saving before a tab, the project or the window closes, and the way out where a file cannot be saved at all. */
import { t } from '../../base/i18n/text.ts'
import { askToConfirm } from '../../base/kit/askToConfirm.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { editorStore, findTab, onProjectSwitch } from './editorStore.ts'
import type { OpenFile } from './tabs.ts'

/** The text of each tab when it last kept something from closing: only that text may be given up. */
const warnedOf = new Map<string, string>()
onProjectSwitch(() => warnedOf.clear())

export const unsavedTabs = (): OpenFile[] => editorStore.getState().openFiles.filter((tab) => tab.dirty)

/** Answers whether the project or the window may close. `onAsking` hears that the user is being asked. */
export async function saveForClosing(onAsking?: () => void): Promise<boolean> {
  await editorStore.getState().saveAllDirty()
  return mayGiveUp(unsavedTabs(), onAsking)
}

export async function closeFileSaveIfDirty(id: string): Promise<void> {
  await editorStore.getState().saveAllDirty(id)
  const tab = findTab(id)
  if (!tab?.dirty) editorStore.getState().closeFile(id)
  // A stale tab's banner tells why it stays.
  else if (!(await mayGiveUp([tab])) && !(tab.id in editorStore.getState().staleFiles))
    showToast(t('editor.tabKeptOpen', { name: tab.fileName }))
}

/** The first failure only refuses. When the user closes again they are asked, and a yes closes these tabs. */
async function mayGiveUp(tabs: OpenFile[], onAsking?: () => void): Promise<boolean> {
  if (tabs.length === 0) return true
  const wasWarned = tabs.every(({ id, content }) => warnedOf.get(id) === content)
  for (const { id, content } of tabs) warnedOf.set(id, content)
  if (!wasWarned) return false

  onAsking?.()
  const names = tabs.map(({ fileName }) => fileName).join(', ')
  if (!(await askToConfirm(t('editor.closeUnsaved'), t('editor.closeUnsavedQuestion', { names }))))
    return false
  for (const { id } of tabs) editorStore.getState().closeFile(id)
  return true
}

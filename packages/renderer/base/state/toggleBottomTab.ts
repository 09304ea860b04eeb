import type { BottomTab } from './uiStore.ts'
import { ensureEditorVisible, uiStore } from './uiStore.ts'

/** The bottom panel lives in the editor's column, which is brought back first. */
export function showBottomTab(tab: BottomTab): void {
  ensureEditorVisible()
  uiStore.getState().setBottomPanelTab(tab)
}

/** Shows a tab of the bottom panel, or hides the panel when it shows that tab already. */
export function toggleBottomTab(tab: BottomTab): void {
  const { editorWidth, bottomPanelVisible, bottomPanelTab, setBottomPanelVisible } = uiStore.getState()
  if (editorWidth > 0 && bottomPanelVisible && bottomPanelTab === tab) setBottomPanelVisible(false)
  else showBottomTab(tab)
}

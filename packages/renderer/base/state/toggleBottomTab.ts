import type { BottomTab } from './uiStore.ts'
import { ensureEditorVisible, uiStore } from './uiStore.ts'

/** The bottom panel lives in the editor's column, which is brought back first. */
export function showBottomTab(tab: BottomTab): void {
  ensureEditorVisible()
  uiStore.getState().setBottomPanelTab(tab)
}

/** Shows a tab of the bottom panel, or hides the panel when it shows that tab already. */
export function toggleBottomTab(tab: BottomTab): void {
  if (isShowing(tab)) uiStore.getState().setBottomPanelVisible(false)
  else showBottomTab(tab)
}

export const useIsShowing = (tab: BottomTab): boolean => uiStore((state) => isShowing(tab, state))

export const isShowing = (tab: BottomTab, state = uiStore.getState()) =>
  state.editorWidth > 0 && state.bottomPanelVisible && state.bottomPanelTab === tab

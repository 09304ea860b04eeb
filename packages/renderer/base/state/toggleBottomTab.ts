import type { BottomTab } from './uiStore.ts'
import { ensureEditorVisible, uiStore } from './uiStore.ts'

/** Shows a tab of the bottom panel, or hides the panel when it shows that tab already. */
export function toggleBottomTab(tab: BottomTab): void {
  const { bottomPanelVisible, bottomPanelTab, setBottomPanelTab, setBottomPanelVisible } = uiStore.getState()
  if (bottomPanelVisible && bottomPanelTab === tab) {
    setBottomPanelVisible(false)
  } else {
    ensureEditorVisible()
    setBottomPanelTab(tab)
  }
}

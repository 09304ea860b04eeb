import { FilesPanel } from '../explorer/FilesPanel.tsx'
import { uiStore } from './uiStore.ts'

/** The panel of the activity bar's chosen tab. */
export function LeftPanelRouter() {
  const tab = uiStore((state) => state.leftPanelTab)
  if (tab === 'files') return <FilesPanel />
  return null
}

import { lazyView } from '../base/kit/lazyView.ts'
import { ToastHost } from '../base/kit/ToastHost.tsx'
import { uiStore } from '../base/state/uiStore.ts'
import { AboutDialog } from '../features/about/AboutDialog.tsx'
import { LegacyEnvironmentDialog } from '../features/legacyEnvironment/LegacyEnvironmentDialog.tsx'
import { NewProjectDialog } from '../features/newProject/NewProjectDialog.tsx'
import { SymbolSearchDialog } from '../features/symbolSearch/SymbolSearchDialog.tsx'
import { ToolchainPrompt } from '../features/toolchain/ToolchainPrompt.tsx'
import { UpdateDialog } from '../features/updates/UpdateDialog.tsx'
import { CommandPalette } from './commands/CommandPalette.tsx'
import { WorkbenchLayout } from './frame/WorkbenchLayout.tsx'
import { useSettingsPages } from './settingsPages.ts'

const SettingsDialog = lazyView(() => import('../features/settings/SettingsDialog.tsx'), 'SettingsDialog')
const GitCloneDialog = lazyView(() => import('../features/git/clone/GitCloneDialog.tsx'), 'GitCloneDialog')

/** The workbench and all that can lie above it. */
export function AppRoot() {
  const settingsPages = useSettingsPages()
  const isSettingsOpen = uiStore((state) => state.settingsOpen)
  const isCloneOpen = uiStore((state) => state.cloneProjectOpen)
  const isSymbolSearchOpen = uiStore((state) => state.symbolSearchOpen)
  return (
    <>
      <WorkbenchLayout />
      {isSettingsOpen && <SettingsDialog pages={settingsPages} />}
      <NewProjectDialog />
      {isCloneOpen && <GitCloneDialog />}
      <ToolchainPrompt />
      <AboutDialog />
      {isSymbolSearchOpen && <SymbolSearchDialog />}
      <LegacyEnvironmentDialog />
      <UpdateDialog />
      <CommandPalette />
      <ToastHost />
    </>
  )
}

/*
 * Draws the workbench with its dialogs, prompts, palette and toasts next to each other in one
 * fragment, so that none of them is nested in the layout. Settings, cloning and symbol search are
 * mounted only while a flag in a store is set, so their React state starts afresh at each opening.
 * The others are mounted all the time and get no props, so each has to find out by itself whether
 * it has something to show.
 */
import { ToastHost } from '../base/kit/ToastHost.tsx'
import { uiStore } from '../base/state/uiStore.ts'
import { AboutDialog } from '../features/about/AboutDialog.tsx'
import { ConsentDialog } from '../features/consent/ConsentDialog.tsx'
import { GitCloneDialog } from '../features/git/clone/GitCloneDialog.tsx'
import { LegacyEnvironmentDialog } from '../features/legacyEnvironment/LegacyEnvironmentDialog.tsx'
import { NewProjectDialog } from '../features/newProject/NewProjectDialog.tsx'
import { SettingsDialog } from '../features/settings/SettingsDialog.tsx'
import { SymbolSearchDialog } from '../features/symbolSearch/SymbolSearchDialog.tsx'
import { symbolSearchStore } from '../features/symbolSearch/symbolSearchStore.ts'
import { ToolchainPrompt } from '../features/toolchain/ToolchainPrompt.tsx'
import { UpdateDialog } from '../features/updates/UpdateDialog.tsx'
import { CommandPalette } from './commands/CommandPalette.tsx'
import { WorkbenchLayout } from './frame/WorkbenchLayout.tsx'
import { useSettingsPages } from './settingsPages.ts'

/**
 * The workbench and all that can lie above it. The dialogs come with the first bundle: one that had to be loaded
 * would leave what is typed meanwhile to the open file.
 */
export function AppRoot() {
  // Called even while the settings are closed, since a hook may not stand behind a condition.
  const settingsPages = useSettingsPages()
  // The selector picks the flag alone, so other changes in the store do not draw this whole tree
  // again.
  const isSettingsOpen = uiStore((state) => state.settingsOpen)
  const isCloneOpen = uiStore((state) => state.cloneProjectOpen)
  const isSymbolSearchOpen = symbolSearchStore((state) => state.isOpen)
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
      <ConsentDialog />
      <CommandPalette />
      <ToastHost />
    </>
  )
}

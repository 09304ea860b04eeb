/** The page of each section of the Settings dialog. A feature that brings one adds its line. */

import { lazyView } from '../base/kit/lazyView.ts'
import { accessStore } from '../features/modelAccess/accessStore.ts'
import type { SettingsPages } from '../features/settings/SettingsDialog.tsx'

const settingsPages: SettingsPages = {
  general: lazyView(() => import('../features/settings/pages/GeneralPage.tsx'), 'GeneralPage'),
  appearance: lazyView(() => import('../features/settings/pages/AppearancePage.tsx'), 'AppearancePage'),
  voice: lazyView(() => import('../features/voice/VoicePage.tsx'), 'VoicePage'),

  models: lazyView(() => import('../features/models/CustomModelEditor.tsx'), 'CustomModelEditor'),
  workflow: lazyView(() => import('../features/settings/pages/WorkflowPage.tsx'), 'WorkflowPage'),
  completion: lazyView(() => import('../features/settings/pages/CompletionPage.tsx'), 'CompletionPage'),
  memory: lazyView(() => import('../features/memory/MemoryPage.tsx'), 'MemoryPage'),
  web: lazyView(() => import('../features/webSearch/WebSearchPage.tsx'), 'WebSearchPage'),
  skills: lazyView(() => import('../features/skills/SkillsPage.tsx'), 'SkillsPage'),

  mcp: lazyView(() => import('../features/mcp/McpServersPage.tsx'), 'McpServersPage'),
  plugins: lazyView(() => import('../features/pluginManager/PluginManagerView.tsx'), 'PluginManagerView'),

  editor: lazyView(() => import('../features/settings/pages/EditorPage.tsx'), 'EditorPage'),
  git: lazyView(() => import('../features/settings/pages/GitPage.tsx'), 'GitPage'),
  terminal: lazyView(() => import('../features/settings/pages/TerminalPage.tsx'), 'TerminalPage'),
  hooks: lazyView(() => import('../features/hooks/HooksPage.tsx'), 'HooksPage'),
  interpreter: lazyView(() => import('../features/run/InterpreterPage.tsx'), 'InterpreterPage'),
  schedule: lazyView(() => import('../features/schedule/SchedulesPage.tsx'), 'SchedulesPage'),
}

const withAccount: SettingsPages = {
  account: lazyView(() => import('../features/account/AccountSettingsPage.tsx'), 'AccountSettingsPage'),
  ...settingsPages,
}

/** The account has a page only where there is an account service. */
export const useSettingsPages = (): SettingsPages =>
  accessStore((state) => (state.hasAccountService ? withAccount : settingsPages))

/** The page of each section of the Settings dialog. A feature that brings one adds its line. */
import { lazyView } from '../base/kit/lazyView.ts'
import type { SettingsPages } from '../features/settings/SettingsDialog.tsx'

export const settingsPages: SettingsPages = {
  general: lazyView(() => import('../features/settings/pages/GeneralPage.tsx'), 'GeneralPage'),
  appearance: lazyView(() => import('../features/settings/pages/AppearancePage.tsx'), 'AppearancePage'),

  models: lazyView(() => import('../features/models/CustomModelEditor.tsx'), 'CustomModelEditor'),
  workflow: lazyView(() => import('../features/settings/pages/WorkflowPage.tsx'), 'WorkflowPage'),
  completion: lazyView(() => import('../features/settings/pages/CompletionPage.tsx'), 'CompletionPage'),
  skills: lazyView(() => import('../features/skills/SkillsPage.tsx'), 'SkillsPage'),

  mcp: lazyView(() => import('../features/mcp/McpServersPage.tsx'), 'McpServersPage'),
  plugins: lazyView(() => import('../features/pluginManager/PluginManagerView.tsx'), 'PluginManagerView'),

  editor: lazyView(() => import('../features/settings/pages/EditorPage.tsx'), 'EditorPage'),
  git: lazyView(() => import('../features/settings/pages/GitPage.tsx'), 'GitPage'),
  terminal: lazyView(() => import('../features/settings/pages/TerminalPage.tsx'), 'TerminalPage'),
  interpreter: lazyView(() => import('../features/run/InterpreterPage.tsx'), 'InterpreterPage'),
}

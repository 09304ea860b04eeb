/**
 * Who answers which request of the page, by the first word of its channel. A channel that nobody answers does not
 * compile. What the page asks as it starts is loaded with this table, the rest when it is first asked for.
 */

import { joinTables } from '@larkspan/core/json/joinTables.ts'
import { accountHandlers } from '../../account/handlers.ts'
import { chatHandlers } from '../../agent/chat/handlers.ts'
import { indexerHandlers } from '../../agent/indexer/handlers.ts'
import { memoryHandlers } from '../../agent/memory/handlers.ts'
import { modelHandlers } from '../../agent/models/handlers.ts'
import { sessionHandlers } from '../../agent/sessions/handlers.ts'
import type { AllHandlers } from '../../base/handlerTypes.ts'
import { legacyEnvironmentHandlers } from '../../toolchain/arduino/legacyEnvironment.ts'
import { backendHandlers } from '../../toolchain/backends/handlers.ts'
import { toolchainHandlers } from '../../toolchain/detection/handlers.ts'
import { pluginHandlers } from '../../toolchain/pluginChanges/handlers.ts'
import { skillHandlers } from '../../toolchain/plugins/skillHandlers.ts'
import { stdioBackendHandlers } from '../../toolchain/stdioBackends/handlers.ts'
import { backgroundHandlers } from '../../unattended/background/handlers.ts'
import { scheduleHandlers } from '../../unattended/schedule/handlers.ts'
import { projectHandlers } from '../../workspace/project/handlers.ts'
import { unsavedHandlers } from '../../workspace/project/unsavedTexts.ts'
import { workspaceHandlers } from '../../workspace/project/workspaceHandlers.ts'
import { appHandlers } from '../programHandlers.ts'
import { settingsHandlers } from '../settings/handlers.ts'
import { updateHandlers } from '../updates/handlers.ts'
import { windowHandlers } from '../window/handlers.ts'

type FirstWord<Channel> = Channel extends `${infer Word}:${string}` ? Word : never
type HandlersOf<Word extends string> = Pick<AllHandlers, Extract<keyof AllHandlers, `${Word}:${string}`>>
type Handlers = {
  [Word in FirstWord<keyof AllHandlers>]: HandlersOf<Word> | (() => Promise<HandlersOf<Word>>)
}

const pluginTools = async () => (await import('../../toolchain/pluginTools/handlers.ts')).pluginToolHandlers
const libraries = async () => (await import('../../toolchain/arduino/libraries/handlers.ts')).libraryHandlers
const pickedFiles = async () =>
  (await import('../../workspace/project/pickedFileHandlers.ts')).pickedFileHandlers
const interpreters = async () =>
  (await import('../../workspace/interpreters/handlers.ts')).interpreterHandlers

export const handlers: Handlers = {
  agents: backgroundHandlers,
  ai: joinTables(
    accountHandlers,
    modelHandlers,
    chatHandlers,
    sessionHandlers,
    indexerHandlers,
    memoryHandlers,
  ),
  app: joinTables(appHandlers, windowHandlers, legacyEnvironmentHandlers),
  auth: accountHandlers,
  backend: joinTables(backendHandlers, stdioBackendHandlers),
  board: async () => (await import('../../toolchain/arduino/boards/handlers.ts')).boardHandlers,
  capability: pluginTools,
  command: pluginTools,
  compile: async () =>
    joinTables(
      (await import('../../toolchain/arduino/compile/handlers.ts')).buildHandlers,
      (await import('../../agent/repair/handlers.ts')).repairHandlers,
      await pluginTools(),
    ),
  config: settingsHandlers,
  core: libraries,
  devicePanel: pluginTools,
  dialog: pickedFiles,
  file: pickedFiles,
  git: async () => (await import('../../git/handlers.ts')).gitHandlers,
  image: workspaceHandlers,
  interpreters,
  lib: libraries,
  lsp: async () => (await import('../../toolchain/lsp/handlers.ts')).lspHandlers,
  mcp: async () => (await import('../../toolchain/mcp/handlers.ts')).mcpHandlers,
  monitor: async () => (await import('../../toolchain/serial/handlers.ts')).monitorHandlers,
  mqtt: async () => (await import('../../toolchain/mqtt/handlers.ts')).mqttHandlers,
  payment: accountHandlers,
  plugins: pluginHandlers,
  product: async () => (await import('../../product/package/handlers.ts')).packageHandlers,
  project: async () => joinTables(projectHandlers, await interpreters()),
  projectTypes: pluginHandlers,
  proxy: settingsHandlers,
  pty: async () => (await import('../../workspace/terminal/handlers.ts')).terminalHandlers,
  schedule: scheduleHandlers,
  sim: async () => (await import('../../product/simulatorHandlers.ts')).simulatorHandlers,
  skills: skillHandlers,
  toolchain: toolchainHandlers,
  unsaved: unsavedHandlers,
  update: updateHandlers,
  window: windowHandlers,
  workspace: workspaceHandlers,
}

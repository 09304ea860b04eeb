/** Who answers which request of the page. A channel that is not here does not compile; one that is here twice stops the start. */

import { joinTables } from '@larkspan/core/json/joinTables.ts'
import { accountHandlers } from '../../account/handlers.ts'
import { chatHandlers } from '../../agent/chat/handlers.ts'
import { indexerHandlers } from '../../agent/indexer/handlers.ts'
import { memoryHandlers } from '../../agent/memory/handlers.ts'
import { modelHandlers } from '../../agent/models/handlers.ts'
import { repairHandlers } from '../../agent/repair/handlers.ts'
import { sessionHandlers } from '../../agent/sessions/handlers.ts'
import type { AllHandlers } from '../../base/handlerTypes.ts'
import { gitHandlers } from '../../git/handlers.ts'
import { packageHandlers } from '../../product/package/handlers.ts'
import { simulatorHandlers } from '../../product/simulatorHandlers.ts'
import { boardHandlers } from '../../toolchain/arduino/boards/handlers.ts'
import { buildHandlers } from '../../toolchain/arduino/compile/handlers.ts'
import { legacyEnvironmentHandlers } from '../../toolchain/arduino/legacyEnvironment.ts'
import { libraryHandlers } from '../../toolchain/arduino/libraries/handlers.ts'
import { backendHandlers } from '../../toolchain/backends/handlers.ts'
import { toolchainHandlers } from '../../toolchain/detection/handlers.ts'
import { lspHandlers } from '../../toolchain/lsp/handlers.ts'
import { mcpHandlers } from '../../toolchain/mcp/handlers.ts'
import { mqttHandlers } from '../../toolchain/mqtt/handlers.ts'
import { pluginHandlers } from '../../toolchain/plugins/handlers.ts'
import { skillHandlers } from '../../toolchain/plugins/skillHandlers.ts'
import { pluginToolHandlers } from '../../toolchain/pluginTools/handlers.ts'
import { monitorHandlers } from '../../toolchain/serial/handlers.ts'
import { stdioBackendHandlers } from '../../toolchain/stdioBackends/handlers.ts'
import { backgroundHandlers } from '../../unattended/background/handlers.ts'
import { scheduleHandlers } from '../../unattended/schedule/handlers.ts'
import { interpreterHandlers } from '../../workspace/interpreters/handlers.ts'
import { projectHandlers } from '../../workspace/project/handlers.ts'
import { pickedFileHandlers } from '../../workspace/project/pickedFileHandlers.ts'
import { workspaceHandlers } from '../../workspace/project/workspaceHandlers.ts'
import { terminalHandlers } from '../../workspace/terminal/handlers.ts'
import { appHandlers } from '../programHandlers.ts'
import { settingsHandlers } from '../settings/handlers.ts'
import { updateHandlers } from '../updates/handlers.ts'
import { windowHandlers } from '../window/handlers.ts'

export const handlers: AllHandlers = joinTables(
  accountHandlers,
  modelHandlers,
  chatHandlers,
  sessionHandlers,
  repairHandlers,
  backgroundHandlers,
  pluginHandlers,
  toolchainHandlers,
  backendHandlers,
  stdioBackendHandlers,
  mcpHandlers,
  mqttHandlers,
  boardHandlers,
  buildHandlers,
  libraryHandlers,
  gitHandlers,
  scheduleHandlers,
  lspHandlers,
  indexerHandlers,
  memoryHandlers,
  pluginToolHandlers,
  windowHandlers,
  appHandlers,
  monitorHandlers,
  simulatorHandlers,
  packageHandlers,
  settingsHandlers,
  skillHandlers,
  terminalHandlers,
  interpreterHandlers,
  updateHandlers,
  legacyEnvironmentHandlers,
  projectHandlers,
  pickedFileHandlers,
  workspaceHandlers,
)

/** Who answers which request of the page. A channel that is neither here nor in `missing.ts` does not compile. */

import { appHandlers } from '../app/handlers.ts'
import { boardHandlers } from '../arduino/boards/handlers.ts'
import { buildHandlers } from '../arduino/build/handlers.ts'
import { libraryHandlers } from '../arduino/libraries/handlers.ts'
import { backendHandlers } from '../backends/handlers.ts'
import { lspHandlers } from '../lsp/handlers.ts'
import { pluginHandlers } from '../plugins/handlers.ts'
import { pluginToolHandlers } from '../pluginTools/handlers.ts'
import { projectHandlers } from '../project/handlers.ts'
import { pickedFileHandlers } from '../project/pickedFileHandlers.ts'
import { workspaceHandlers } from '../project/workspaceHandlers.ts'
import { monitorHandlers } from '../serial/handlers.ts'
import { settingsHandlers } from '../settings/handlers.ts'
import { toolchainHandlers } from '../toolchain/handlers.ts'
import { windowHandlers } from '../window/handlers.ts'
import type { MissingChannel } from './missing.ts'
import type { AllHandlers, SomeHandlers } from './types.ts'

export const handlers: Omit<AllHandlers, MissingChannel> & SomeHandlers = {
  ...pluginHandlers,
  ...toolchainHandlers,
  ...backendHandlers,
  ...boardHandlers,
  ...buildHandlers,
  ...libraryHandlers,
  ...lspHandlers,
  ...pluginToolHandlers,
  ...windowHandlers,
  ...appHandlers,
  ...monitorHandlers,
  ...settingsHandlers,
  ...projectHandlers,
  ...pickedFileHandlers,
  ...workspaceHandlers,
}

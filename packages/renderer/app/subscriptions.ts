/** All that runs for as long as the page lives, started in this order. A feature that listens adds its line. */

import { startAutomaticAiFix } from '../build/aiFix.ts'
import { followBuildEvents } from '../build/followBuildEvents.ts'
import { followDevices } from '../device/followDevices.ts'
import { answerBeforeClose } from '../editor/answerBeforeClose.ts'
import { followDisk } from '../editor/followDisk.ts'
import { preloadMonaco } from '../editor/loadMonaco.ts'
import { followAgentEdits, resetExplorerOnSwitch } from '../explorer/explorerStore.ts'
import { followBackends } from '../plugins/backendStatusStore.ts'
import { followMonitor } from '../serial/followMonitor.ts'
import { followToolchain } from '../toolchain/followToolchain.ts'
import { keepLayout } from '../workbench/uiStore.ts'
import { followAppearance } from './followAppearance.ts'
import { reportSettingsFailures } from './loadSettings.ts'
import { answerMissingDialogs } from './missing.ts'
import { listenForShortcuts } from './shortcuts.ts'

/** Each answers the function that stops it. */
export const subscriptions: (() => () => void)[] = [
  followAppearance,
  keepLayout,
  reportSettingsFailures,
  listenForShortcuts,
  answerMissingDialogs,
  answerBeforeClose,
  followDisk,
  followAgentEdits,
  resetExplorerOnSwitch,
  followToolchain,
  followBackends,
  followDevices,
  followBuildEvents,
  followMonitor,
  startAutomaticAiFix,
  preloadMonaco,
]

/** All that runs for as long as the page lives, started in this order. A feature that listens adds its line. */
import { answerBeforeClose } from '../editor/answerBeforeClose.ts'
import { followDisk } from '../editor/followDisk.ts'
import { preloadMonaco } from '../editor/loadMonaco.ts'
import { followAgentEdits, resetExplorerOnSwitch } from '../explorer/explorerStore.ts'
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
  preloadMonaco,
]

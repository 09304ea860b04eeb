/** The page's control of its window. */

import { desktop } from '../../base/desktop.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { noteKeepOpen, notePageSaved } from '../../base/letPageSave.ts'
import { quit } from '../lifecycle/quit.ts'
import { closeMainWindow, getWindowState, saveAndQuit, showIfHidden } from './mainWindow.ts'

export const windowHandlers = {
  'window:minimize': () => desktop().window.minimize(),
  'window:toggleMaximize': () => desktop().window.toggleMaximize().then(getWindowState),
  'window:getState': getWindowState,
  'window:close': () => void closeMainWindow(),
  'app:quit': () => void saveAndQuit(),
  'app:openDevTools': () => desktop().window.openDevTools(),
  // Who asked the page to save knows what comes next; unasked, the page wants the window closed.
  'window:closeNow': () => void (notePageSaved() || quit()),
  'window:keepOpen': ({ why }) => {
    showIfHidden()
    noteKeepOpen(why)
  },
} satisfies SomeHandlers

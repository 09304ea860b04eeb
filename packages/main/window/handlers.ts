/** The page's control of its window. */
import type { SomeHandlers } from '../bridge/types.ts'
import { desktop } from '../desktop.ts'
import { quit } from '../lifecycle/quit.ts'
import { notePageSaved } from './letPageSave.ts'
import { closeMainWindow, getWindowState } from './mainWindow.ts'

export const windowHandlers = {
  'window:minimize': () => desktop().window.minimize(),
  'window:toggleMaximize': () => desktop().window.toggleMaximize().then(getWindowState),
  'window:getState': getWindowState,
  'window:close': () => void closeMainWindow(),
  // Who asked the page to save knows what comes next; unasked, the page wants the window closed.
  'window:closeNow': () => void (notePageSaved() || quit()),
} satisfies SomeHandlers

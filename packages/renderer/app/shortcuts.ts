/** The keys that work everywhere in the window. "Mod" is Command on macOS and Ctrl elsewhere. */

import { isMac } from '../base/isMac.ts'
import { isModalOpen } from '../base/kit/modalStack.ts'
import { uiStore } from '../base/state/uiStore.ts'
import { compileSketch, uploadSketch } from '../features/compile/runBuild.ts'
import { saveCurrentFileWithToast } from '../features/editor/editorActions.ts'
import { closeProject } from '../features/explorer/closeProject.ts'
import { openProjectFromDialog } from '../features/explorer/openProject.ts'
import { toggleSerialMonitor } from '../features/serial/monitorConnection.ts'
import { showMissing } from './missing.ts'

const SHORTCUTS: Record<string, () => unknown> = {
  'Mod+N': () => uiStore.getState().setNewProjectOpen(true),
  'Mod+O': openProjectFromDialog,
  'Mod+S': saveCurrentFileWithToast,
  'Mod+Shift+S': () => showMissing('saveAs'),
  'Mod+W': closeProject,
  'Mod+R': compileSketch,
  'Mod+U': uploadSketch,
  'Mod+Shift+M': toggleSerialMonitor,
  'Mod+,': () => uiStore.getState().setSettingsOpen(true),
}

/** The browser would reload the page, and so drop unsaved edits, or print it, or open a window of its own. */
const BROWSER_KEYS = new Set([
  ...['F5', 'Shift+F5', 'Mod+F5', 'Mod+Shift+R', 'Mod+Shift+W', 'Mod+F4'],
  ...['Mod+P', 'Mod+Shift+P', 'Mod+T', 'Mod+Shift+T', 'Mod+Shift+N', 'Mod+J', 'Mod+D', 'F1'],
])

/** Listens last, so that a key which the editor or the terminal has used is left to them. */
export function listenForShortcuts(): () => void {
  const listening = new AbortController()
  window.addEventListener('keydown', runShortcut, { signal: listening.signal })
  window.addEventListener('contextmenu', hideBrowserMenu, { signal: listening.signal })
  return () => listening.abort()
}

function runShortcut(event: KeyboardEvent): void {
  if (event.defaultPrevented) return
  const name = nameOf(event)
  const run = SHORTCUTS[name]
  if (run || BROWSER_KEYS.has(name)) event.preventDefault()
  if (!event.repeat && !isModalOpen()) run?.()
}

function nameOf(event: KeyboardEvent): string {
  // On a keyboard without Latin letters a key counts by its place.
  const key = /^[ -~]+$/.test(event.key) ? event.key : event.code.replace(/^Key/, '')
  const held = [
    (isMac ? event.metaKey : event.ctrlKey) && 'Mod',
    event.altKey && 'Alt',
    event.shiftKey && 'Shift',
  ]
  return [...held.filter(Boolean), key.toUpperCase()].join('+')
}

/** The browser's menu offers Back and Reload; it stays where it serves for copying and pasting. */
function hideBrowserMenu(event: MouseEvent): void {
  const isOnText = event.target instanceof Element && event.target.matches('input, textarea')
  if (!isOnText && !getSelection()?.toString()) event.preventDefault()
}

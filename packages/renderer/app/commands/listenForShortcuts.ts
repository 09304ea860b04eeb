/** The keys that work everywhere in the window, and those of the browser, which must not. */
import { isModalOpen } from '../../base/kit/modalStack.ts'
import { canRun } from './Command.ts'
import { COMMANDS, PALETTE_KEYS } from './commands.ts'
import { isBrowserKey, keysOf } from './keys.ts'
import { paletteStore } from './paletteStore.ts'

export function listenForShortcuts(): () => void {
  const listening = new AbortController()
  const { signal } = listening
  window.addEventListener('keydown', togglePalette, { signal, capture: true })
  // Last, so that a key which the editor or the terminal has used is left to them.
  window.addEventListener('keydown', runShortcut, { signal })
  window.addEventListener('contextmenu', hideBrowserMenu, { signal })
  return () => listening.abort()
}

function togglePalette(event: KeyboardEvent): void {
  const keys = keysOf(event)
  const isInOwnKeys = event.target instanceof Element && event.target.closest('.monaco-editor, .xterm')
  if (keys !== PALETTE_KEYS && (keys !== 'Mod+K' || isInOwnKeys)) return
  const { isOpen } = paletteStore.getState()
  if (!isOpen && isModalOpen()) return
  event.preventDefault()
  event.stopPropagation()
  if (!event.repeat) paletteStore.setState({ isOpen: !isOpen })
}

function runShortcut(event: KeyboardEvent): void {
  // On Windows AltGr reports Ctrl and Alt as held, and types a letter.
  if (event.defaultPrevented || event.getModifierState('AltGraph')) return
  const keys = keysOf(event)
  const commands = COMMANDS.filter((command) => command.keys === keys && !command.keysAreNative)
  if (commands.length > 0 || isBrowserKey(keys)) event.preventDefault()
  if (!event.repeat && !isModalOpen()) commands.find(canRun)?.run()
}

/** The browser's menu offers Back and Reload; it stays where it serves for copying and pasting. */
function hideBrowserMenu(event: MouseEvent): void {
  const isOnText =
    event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]')
  if (!isOnText && !getSelection()?.toString()) event.preventDefault()
}

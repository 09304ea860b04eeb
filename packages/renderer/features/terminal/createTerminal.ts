/** The terminal emulator, and the only file that knows which one it is. */
import '@xterm/xterm/css/xterm.css'
import { FitAddon } from '@xterm/addon-fit'
import { Terminal } from '@xterm/xterm'
import { t } from '../../base/i18n/text.ts'
import { isMac } from '../../base/isMac.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { attachScreen, resizeShell, typeIntoShell } from './shellSession.ts'

/**
 * The emulator moves by tabs and lines and repeats a letter as often as a text tells it, be it for hours. These are the
 * sequences, and the work that one time is: a line's is far more than a letter's.
 */
const REPEATED = { I: 1, Z: 1, b: 1, L: 100, M: 100, S: 100, T: 100 }
/** Between two moments at which the page can answer. Whole screens are drawn and cleared dozens of times with it. */
const MOST_WORK = 200_000
/** Each is looked at whenever a line comes or goes. The oldest beyond them become plain text. */
const MOST_LINKS = 5000

/** The container must have a size. Answers the function that takes the terminal down, and its shell with it. */
export function createTerminal(container: HTMLElement): () => void {
  const { backgroundColor: background, color: foreground } = getComputedStyle(container)
  // It is read out as the name of the field that takes what is typed.
  Terminal.strings.promptLabel = t('terminal.input')
  const terminal = new Terminal({
    theme: { background, foreground, cursor: foreground },
    cursorBlink: true,
    // The usual red and blue can hardly be read on a dark ground.
    minimumContrastRatio: 4.5,
    fontFamily: 'Consolas, "Courier New", monospace',
    fontSize: 13,
    scrollback: 10_000,
    // For `markers`.
    allowProposedApi: true,
  })
  let workLeft = MOST_WORK
  terminal.onWriteParsed(() => {
    workLeft = MOST_WORK
    for (const link of terminal.markers.slice(0, -MOST_LINKS)) link.dispose()
  })
  for (const [final, work] of Object.entries(REPEATED)) {
    terminal.parser.registerCsiHandler({ final }, ([count]) => {
      const asked = Number(count) * work
      if (asked > workLeft) return true
      workLeft -= asked
      return false
    })
  }
  const fit = new FitAddon()
  terminal.loadAddon(fit)
  terminal.open(container)
  fit.fit()

  terminal.onData(typeIntoShell)
  terminal.onResize(resizeShell)
  terminal.attachCustomKeyEventHandler((event) => !answerClipboardKey(terminal, event))
  container.oncontextmenu = (event) => {
    event.preventDefault()
    if (terminal.hasSelection()) copy(terminal)
    else paste(terminal)
  }
  const resizing = new ResizeObserver(() => container.offsetHeight > 0 && fit.fit())
  resizing.observe(container)
  const detach = attachScreen(terminal)

  return () => {
    detach()
    resizing.disconnect()
    terminal.dispose()
  }
}

/** Ctrl+C and Ctrl+V alone belong to the shell. */
function answerClipboardKey(terminal: Terminal, event: KeyboardEvent): boolean {
  const isHeld = isMac ? event.metaKey : event.ctrlKey && event.shiftKey
  const key = event.key.toLowerCase()
  if (!isHeld || (key !== 'c' && key !== 'v')) return false
  // The browser itself pastes what these keys ask for; a page that reads the clipboard may first have to ask the user.
  if (key === 'v') return true
  event.preventDefault()
  if (event.type === 'keydown') copy(terminal)
  return true
}

function copy(terminal: Terminal): void {
  if (terminal.hasSelection()) navigator.clipboard.writeText(terminal.getSelection()).catch(ignoreFailure)
  terminal.clearSelection()
}

function paste(terminal: Terminal): void {
  navigator.clipboard.readText().then((text) => text && terminal.paste(text), ignoreFailure)
}

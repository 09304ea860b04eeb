/** The little of the X window system that the browser's protocol does not offer. It throws where there is no X. */
import koffi from 'koffi'

type Display = unknown

const x = koffi.load('libX11.so.6')
const openDisplay = x.func('void *XOpenDisplay(const char *)')
const closeDisplay = x.func('int XCloseDisplay(void *)')
const defaultScreen = x.func('int XDefaultScreen(void *)')
const rootWindow = x.func('unsigned long XDefaultRootWindow(void *)')
const atom = x.func('unsigned long XInternAtom(void *, const char *, int)')
const selectionOwner = x.func('unsigned long XGetSelectionOwner(void *, unsigned long)')
const withdraw = x.func('int XWithdrawWindow(void *, unsigned long, int)')
const mapRaised = x.func('int XMapRaised(void *, unsigned long)')
const free = x.func('int XFree(void *)')
const getProperty = x.func(
  'int XGetWindowProperty(void *, unsigned long, unsigned long, long, long, int, unsigned long, ' +
    '_Out_ unsigned long *, _Out_ int *, _Out_ unsigned long *, _Out_ unsigned long *, _Out_ void **)',
)

// Left to itself the library ends this process when it is asked about a window that has just gone.
const errorHandler = koffi.pointer(koffi.proto('int XErrorHandler(void *, void *)'))
x.func('XSetErrorHandler', 'void *', [errorHandler])(koffi.register(() => 0, errorHandler))

/** Takes a process's windows off the screen and the task bar. Answers what brings them back; nothing if it has none. */
export function hideWindowsOf(pid: number): (() => void) | undefined {
  return withDisplay((display) => {
    const all = numbersOf(display, rootWindow(display), '_NET_CLIENT_LIST')
    const own = all.filter((window) => numbersOf(display, window, '_NET_WM_PID')[0] === pid)
    for (const window of own) withdraw(display, window, defaultScreen(display))
    return own.length > 0
      ? () => void withDisplay((again) => own.map((window) => mapRaised(again, window)))
      : undefined
  })
}

/** Whether a panel offers the older kind of tray area. */
export const hasTrayArea = (): boolean =>
  withDisplay(
    (display) => selectionOwner(display, atom(display, `_NET_SYSTEM_TRAY_S${defaultScreen(display)}`, 0)) > 0,
  )

function withDisplay<T>(work: (display: Display) => T): T {
  const display = openDisplay(null)
  if (!display) throw new Error('there is no X display')
  try {
    return work(display)
  } finally {
    closeDisplay(display)
  }
}

function numbersOf(display: Display, window: number, property: string): number[] {
  const [count, data] = [[0], [null]]
  getProperty(display, window, atom(display, property, 0), 0, 4096, 0, 0, [0], [0], count, [0], data)
  if (!data[0]) return []
  const numbers = Array.from(koffi.decode(data[0], 'unsigned long', Number(count[0])), Number)
  free(data[0])
  return numbers
}

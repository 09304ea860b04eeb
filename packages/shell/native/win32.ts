/** The little of Windows that the browser's protocol does not offer. */
import koffi from 'koffi'

const [SW_HIDE, SW_SHOW] = [0, 5]

const user = koffi.load('user32.dll')
const visitor = koffi.pointer(koffi.proto('int __stdcall WindowVisitor(void *, intptr_t)'))
const eachWindow = user.func('__stdcall', 'EnumWindows', 'int', [visitor, 'intptr_t'])
const readOwner = user.func('uint32_t __stdcall GetWindowThreadProcessId(void *, _Out_ uint32_t *)')
const isVisible = user.func('int __stdcall IsWindowVisible(void *)')
const showWindow = user.func('int __stdcall ShowWindow(void *, int)')
const readPowerStatus = koffi.load('kernel32.dll').func('int __stdcall GetSystemPowerStatus(void *)')

/** Takes a process's windows off the screen and the task bar. Answers what brings them back; nothing if it has none. */
export function hideWindowsOf(pid: number): (() => void) | undefined {
  const own: unknown[] = []
  eachWindow((window: unknown) => {
    const owner = [0]
    readOwner(window, owner)
    if (owner[0] === pid && isVisible(window)) own.push(window)
    return 1
  }, 0)
  const setAll = (state: number) => {
    for (const window of own) showWindow(window, state)
  }
  setAll(SW_HIDE)
  return own.length > 0 ? () => setAll(SW_SHOW) : undefined
}

/** The first of the twelve bytes of `SYSTEM_POWER_STATUS` is 0 without mains, 1 with, and 255 when unknown. */
export function isMainsOffline(): boolean {
  const status = Buffer.alloc(12)
  return readPowerStatus(status) !== 0 && status[0] === 0
}

/** The names of key presses, as the table of commands writes them and as the user reads them. */
import { isMac } from '../../base/isMac.ts'

const MAC_SIGNS: Record<string, string> = { Mod: '⌘', Alt: '⌥', Shift: '⇧' }

export function keysOf(event: KeyboardEvent): string {
  // On a keyboard without Latin letters a key counts by its place.
  const key = /^[ -~]+$/.test(event.key) ? event.key : event.code.replace(/^Key/, '')
  const held = [
    (isMac ? event.metaKey : event.ctrlKey) && 'Mod',
    event.altKey && 'Alt',
    event.shiftKey && 'Shift',
  ]
  return [...held.filter(Boolean), key.toUpperCase()].join('+')
}

/** In a tab the browser answers these itself: a new window, the tab's end, in Firefox a private window. */
const KEPT_BY_TABS = /^Mod\+(N|W|Shift\+P)$/

/** Nothing for keys that never arrive. */
export function showKeys(keys: string | undefined): string | undefined {
  if (!keys || (KEPT_BY_TABS.test(keys) && matchMedia('(display-mode: browser)').matches)) return undefined
  return isMac ? keys.replace(/(\w+)\+/g, (_, name) => MAC_SIGNS[name] ?? name) : keys.replace('Mod', 'Ctrl')
}

/** What text fields, a tab's address, zooming and the system's window manager need. */
const NEEDED_KEYS = [
  /^Mod\+(Shift\+)?([VZ]|ARROW\w+|HOME|END|ENTER| )$/,
  /^Mod\+([ACLXY]|BACKSPACE|DELETE|INSERT)$/,
  /^Mod\+(Shift\+)?[-+=0]$/,
  /^(Alt\+F4|Shift\+F10)$/,
  ...(isMac ? [/^Mod\+(Alt\+)?[HMQ`]$/] : []),
]

/** Whether the browser might reload, print, search, go back, or open a window or tools of its own. */
export function isBrowserKey(keys: string): boolean {
  const mayBe =
    /^Mod\+|(^|\+)F\d+$|^BROWSER/.test(keys) || (!isMac && /^Alt\+(ARROWLEFT|ARROWRIGHT|HOME)$/.test(keys))
  return mayBe && !NEEDED_KEYS.some((needed) => needed.test(keys))
}

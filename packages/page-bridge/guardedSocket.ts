/**
 * The core's sockets open only to who shows a key that this tab keeps, so that it survives a reload. The window's page
 * makes its key itself, and the core asks the window for it. In any other browser a key that works once comes in the
 * fragment of the page's address, and the core exchanges it for a lasting one.
 */

import { KEY_STORAGE } from '@larkspan/core/channels/wire.ts'

/** Opens one of the core's WebSockets, such as the language server's relay at `/lsp`. */
export function openGuardedSocket(path: string): WebSocket {
  if (!keyInAddress()) sessionStorage[KEY_STORAGE] ??= crypto.randomUUID()
  const keys = [keyInAddress(), sessionStorage.getItem(KEY_STORAGE)].filter((key) => key != null)
  return new WebSocket(`ws://${location.host}${path}`, [...new Set(keys)])
}

export function keepKey(key: string): void {
  sessionStorage.setItem(KEY_STORAGE, key)
  if (keyInAddress()) history.replaceState(null, '', location.pathname + location.search)
}

export const keyInAddress = (): string | undefined => /^#key=([\w-]+)$/.exec(location.hash)?.[1]

/** Joins the page to the core process that served it. */
import { SHELL_CHANNELS } from '@larkspan/core/channels/wire.ts'
import { buildBridge } from './buildBridge.ts'
import { showChooserFrame } from './chooserFrame.ts'
import { showConnectionNotice } from './connectionNotice.ts'
import { SocketTransport } from './SocketTransport.ts'

/** Builds `roreruzOZI` and `toolchainAPI` and publishes them on `window`. Early requests wait for the socket. */
export function connectBridge() {
  const connectListeners = new Set<() => void>()
  const disconnectListeners = new Set<() => void>()
  const transport = new SocketTransport((trouble) => {
    showConnectionNotice(trouble)
    for (const listener of trouble ? disconnectListeners : connectListeners) listener()
  })
  transport.listen(SHELL_CHANNELS.chooser, (address?: string) =>
    showChooserFrame(address, () => transport.ask(SHELL_CHANNELS.cancelChooser)),
  )
  const bridge = buildBridge(transport)
  const { roreruzOZI, toolchainAPI } = bridge
  Object.assign(window, { roreruzOZI, toolchainAPI })
  return {
    ...bridge,
    /** Hears that the core is in reach, and again after each loss of the connection. */
    onConnect: (listener: () => void) => subscribe(connectListeners, listener),
    /** Hears that the core is out of reach. Even if it lives, it lets go of what it held for this page alone. */
    onDisconnect: (listener: () => void) => subscribe(disconnectListeners, listener),
    /** Where a `pelorand-plugin://` address is served in this run. */
    toServedAddress: (url: string) =>
      url.replace(/^pelorand-plugin:\/\/([^/]+)/, (_, pluginId) =>
        transport.viewOrigins.replace('*', pluginId),
      ),
  }
}

function subscribe(listeners: Set<() => void>, listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** The two objects through which the page reaches the core process. Tests put `testing/fakeBridge.ts` in its place. */
import { connectBridge } from '@larkspan/page-bridge/connect.ts'

export const {
  roreruzOZI: bridge,
  toolchainAPI,
  saveEditsWith,
  toServedAddress,
  onConnect,
  onDisconnect,
} = connectBridge()

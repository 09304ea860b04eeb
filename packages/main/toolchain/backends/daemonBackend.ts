/** What sets the Arduino CLI daemon apart from other backends: the connection to it, and the page's wait for it. */
import { ARDUINO_PLUGIN_ID, type PluginBackend } from '@larkspan/core/types/plugin.ts'
import type { BackendStatus } from '@larkspan/core/types/plugin-runtime.ts'
import { sendToPage } from '../../base/events.ts'
import type { BackendProcessOptions } from './BackendProcess.ts'
import { grpcConnection } from './grpcConnection.ts'

interface BackendReadyState {
  ready: boolean
  error?: string
}

let readiness: BackendReadyState = { ready: false }

export const getArduinoReadiness = (): BackendReadyState => readiness

export function setArduinoReadiness(state: BackendReadyState): void {
  readiness = state
  sendToPage('backend:ready', state)
}

export function noteBackendStatus({ pluginId, state, error }: BackendStatus): void {
  if (pluginId !== ARDUINO_PLUGIN_ID) return
  if (state === 'ready') setArduinoReadiness({ ready: true })
  if (state === 'failed' || state === 'crashed') setArduinoReadiness({ ready: false, error })
}

/** Another plugin's gRPC server has no handshake: it speaks its own service and is ready when its port answers. */
export function daemonHandshake(
  pluginId: string,
  { type }: PluginBackend,
): Pick<BackendProcessOptions, 'onReady' | 'onStop'> {
  if (pluginId !== ARDUINO_PLUGIN_ID || type !== 'grpc') return {}
  return {
    onReady: async (port) => {
      if (port) await grpcConnection.connectToBackend(port)
    },
    onStop: () => grpcConnection.disconnect(),
  }
}

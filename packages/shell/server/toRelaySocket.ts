import type { WebSocket } from 'ws'
import type { RelaySocket } from '../types.ts'

/** A WebSocket as the plain text pipe that the rest of the core knows. */
export function toRelaySocket(socket: WebSocket): RelaySocket {
  return {
    send: (message) => socket.send(message),
    onMessage: (listener) => socket.on('message', (data) => listener(data.toString())),
    onClose: (listener) => socket.on('close', () => listener()),
    close: () => socket.close(),
  }
}

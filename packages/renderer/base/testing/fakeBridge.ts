/**
 * The real bridge over a core process that the test plays:
 *
 *     vi.mock('../bridge.ts', () => import('./fakeBridge.ts'))
 *     fakeCore.answer('project:readFile', ({ path }) => disk[path])
 */
import type { EventPayloads } from '@larkspan/core/channels/index.ts'
import { buildBridge } from '@larkspan/page-bridge/buildBridge.ts'

const handlers = new Map<string, (input: any) => unknown>()
const disconnectListeners = new Set<() => void>()
const listeners = new Set<{ channel: string; callback: (payload: unknown) => void }>()

export const fakeCore = {
  /** Every request of the page so far, oldest first. */
  requests: [] as { channel: string; input: any }[],

  /** Answers a channel from now on; a handler that throws rejects the request. Other channels answer `undefined`. */
  answer(channel: string, handler: (input: any) => unknown): void {
    handlers.set(channel, handler)
  },

  send<Channel extends keyof EventPayloads>(channel: Channel, payload: EventPayloads[Channel]): void {
    for (const listener of [...listeners]) if (listener.channel === channel) listener.callback(payload)
  },

  /** Says that the connection is lost; it goes on answering. */
  loseConnection(): void {
    for (const listener of disconnectListeners) listener()
  },

  /** Forgets answers and requests; subscriptions stay with those who made them. */
  reset(): void {
    handlers.clear()
    fakeCore.requests.length = 0
  },
}

/** What a disk says, as it arrives in the page. */
export const diskError = (code: string) => Object.assign(new Error(code), { code })

export const {
  roreruzOZI: bridge,
  toolchainAPI,
  saveEditsWith,
} = buildBridge({
  async ask(channel, input) {
    fakeCore.requests.push({ channel, input })
    return handlers.get(channel)?.(input)
  },
  listen(channel, callback) {
    const listener = { channel, callback }
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
  pathOf: async () => '',
})

/** This core is there from the start. */
export const onConnect = (listener: () => void) => {
  listener()
  return () => {}
}
export function onDisconnect(listener: () => void): () => void {
  disconnectListeners.add(listener)
  return () => disconnectListeners.delete(listener)
}

/** Events for the page. */
import type { OutputEvent } from '@larkspan/core/channels/arduino.ts'
import type { EventPayloads } from '@larkspan/core/channels/index.ts'
import type { OfBuild } from '@larkspan/core/types/build.ts'
import { desktop, hasDesktop } from './desktop.ts'

const PAGE_START_MS = 120_000

/** Sends an event in order with the answers. It never fails: while no page listens, the event is dropped. */
export function sendToPage<Channel extends keyof EventPayloads>(
  channel: Channel,
  ...payload: [EventPayloads[Channel]] extends [undefined] ? [] : [payload: EventPayloads[Channel]]
): void {
  if (hasDesktop()) desktop().page.send(channel, ...payload)
}

/** Sends events of one channel together. Answers true once the page has read them, and false when it has gone. */
export async function sendManyToPage<Channel extends keyof EventPayloads>(
  channel: Channel,
  payloads: EventPayloads[Channel][],
): Promise<boolean> {
  return !hasDesktop() || desktop().page.sendMany(channel, payloads)
}

export const isPageListening = (): boolean => hasDesktop() && desktop().page.isConnected()

/** Waits for the page while it is starting, for what the user must not miss. Never rejects. */
export async function untilPageListens(): Promise<void> {
  if (hasDesktop()) await desktop().page.untilConnected(PAGE_START_MS)
}

/** Sends at once, or, when the page has lost the connection, as soon as it is back. */
export async function whenPageListens(send: () => void): Promise<void> {
  if (!isPageListening()) await untilPageListens()
  send()
}

/** Sends on a channel that a plugin's manifest names, for the plugin's own views. */
export async function sendToPluginChannel(channel: string, payloads: OfBuild<OutputEvent>[]): Promise<void> {
  if (hasDesktop()) await desktop().page.sendMany(channel, payloads)
}

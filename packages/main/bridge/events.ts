/** Events for the page. */
import type { EventPayloads } from '@larkspan/core/channels/index.ts'
import { desktop, hasDesktop } from '../desktop.ts'

/** Sends an event in order with the answers. It never fails: while no page listens, the event is dropped. */
export function sendToPage<Channel extends keyof EventPayloads>(
  channel: Channel,
  ...payload: [EventPayloads[Channel]] extends [undefined] ? [] : [payload: EventPayloads[Channel]]
): void {
  if (hasDesktop()) desktop().page.send(channel, ...payload)
}

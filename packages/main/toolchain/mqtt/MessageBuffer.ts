/** What a connection has heard: the recent messages, and the latest of each snapshot topic. Both are bounded. */
import type { MQTTServerConfig } from '@larkspan/core/types/mqtt.ts'
import type { MqttMessage } from './messages.ts'

type Limits = Pick<MQTTServerConfig, 'buffer' | 'snapshotTopics'>

export class MessageBuffer {
  /** Oldest first. Age counts only when a message arrives, so the last words of a silent device stay. */
  readonly recent: MqttMessage[] = []
  readonly snapshots = new Map<string, string>()
  bytes = 0
  readonly #limits: Limits

  constructor(limits: Limits) {
    this.#limits = limits
  }

  add(message: MqttMessage): void {
    const { maxMessages, maxBytes, ttlMs, snapshotMaxBytes } = this.#limits.buffer
    const size = Buffer.byteLength(message.value)
    if (size <= snapshotMaxBytes && this.#limits.snapshotTopics.includes(message.topic)) {
      this.snapshots.set(message.topic, message.value)
    }
    this.recent.push(message)
    this.bytes += size
    for (let oldest = this.recent[0]; oldest; oldest = this.recent[0]) {
      if (this.recent.length <= maxMessages && this.bytes <= maxBytes && message.ts - oldest.ts <= ttlMs)
        break
      this.recent.shift()
      this.bytes -= Buffer.byteLength(oldest.value)
    }
  }
}

/** What a connection has heard: the recent messages, and the latest of each snapshot topic. Both are bounded. */
import { isAllowedTopic } from '@larkspan/core/plugins/mqttAddress.ts'
import type { MQTTServerConfig } from '@larkspan/core/types/mqtt.ts'
import type { MqttMessage } from './messages.ts'

/** A pattern may fit any number of topics. */
const MAX_SNAPSHOTS = 200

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
    if (size <= snapshotMaxBytes && isAllowedTopic(message.topic, this.#limits.snapshotTopics))
      this.#keepSnapshot(message)
    this.recent.push(message)
    this.bytes += size
    for (let oldest = this.recent[0]; oldest; oldest = this.recent[0]) {
      if (this.recent.length <= maxMessages && this.bytes <= maxBytes && message.ts - oldest.ts <= ttlMs)
        break
      this.recent.shift()
      this.bytes -= Buffer.byteLength(oldest.value)
    }
  }

  #keepSnapshot({ topic, value }: MqttMessage): void {
    this.snapshots.delete(topic)
    this.snapshots.set(topic, value)
    // The one that has been silent for longest goes, but none that the plugin names.
    const isNamed = (kept: string) => this.#limits.snapshotTopics.includes(kept)
    if (this.snapshots.size > MAX_SNAPSHOTS)
      this.snapshots.delete(this.snapshots.keys().find((kept) => !isNamed(kept)) ?? '')
  }
}

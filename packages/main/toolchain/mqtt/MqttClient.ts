/** One connection to a broker, which is never opened a second time. Failures are thrown as messages for the caller. */
import type { Fields } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { MQTTServerConfig, QoS } from '@larkspan/core/types/mqtt.ts'
import type { PluginMqttTool } from '@larkspan/core/types/plugin.ts'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'
import type { MqttClient as Connection } from 'mqtt'
import { say } from '../../base/say.ts'
import { MessageBuffer } from './MessageBuffer.ts'
import { decodePayload, type MqttMessage, textAtPath } from './messages.ts'
import { checkPublishTopic } from './mqttSafety.ts'

const CONNECT_TIMEOUT_MS = 15_000
const HANDSHAKE_TIMEOUT_MS = 10_000
const REQUEST_TIMEOUT_MS = 5_000

export class MqttClient {
  readonly config: MQTTServerConfig
  /** Stays when the connection has ended, and goes on in the one that takes its place. */
  readonly buffer: MessageBuffer
  lastMessageAt?: number
  readonly #ended = new AbortController()
  /** The first that answers true takes the message, which then goes nowhere else. */
  readonly #requests = new Set<(message: MqttMessage) => boolean>()
  readonly #collectors = new Set<(message: MqttMessage) => void>()
  /** Only while it is connected and subscribed. */
  #connection?: Connection
  #sequence = 0

  /** The placeholders are filled, and the address has passed its check. */
  constructor(config: MQTTServerConfig, lost?: MqttClient) {
    this.config = config
    this.buffer = lost?.buffer ?? new MessageBuffer(config)
    this.lastMessageAt = lost?.lastMessageAt
  }

  /** Aborted when the connection has ended, whoever ended it. */
  get ended(): AbortSignal {
    return this.#ended.signal
  }

  /** Resolves when it is subscribed. After a failure nothing stays open. */
  async connect(): Promise<void> {
    const timer = setTimeout(
      () => this.#end(say('mqtt.connectTimedOut', { seconds: CONNECT_TIMEOUT_MS / 1000 })),
      CONNECT_TIMEOUT_MS,
    )
    try {
      const connection = await this.#open()
      await unlessAborted(new Promise((resolve) => connection.once('connect', resolve)), this.ended)
      const { topics, qos } = this.config
      if (topics.length > 0) await unlessAborted(connection.subscribeAsync(topics, { qos }), this.ended)
      this.#connection = connection
    } catch (error) {
      this.disconnect()
      throw error
    } finally {
      clearTimeout(timer)
    }
  }

  disconnect(): void {
    this.#end(say('mqtt.ended'))
  }

  async publish(topic: string, payload: string, options: { qos: QoS; retain: boolean }): Promise<void> {
    if (!this.#connection) throw new Error(say('mqtt.notReady', { url: this.config.url }))
    checkPublishTopic(topic, this.config.allowedPublishTopics)
    await unlessAborted(this.#connection.publishAsync(topic, payload, options), this.ended).catch((error) => {
      throw new Error(say('mqtt.publishFailed', { error: errorText(error) }))
    })
  }

  /** Publishes the payload with a sequence number, and answers the first message that brings the number back. */
  async request(
    topic: string,
    payload: Fields,
    tool: PluginMqttTool & { qos: QoS },
    signal: AbortSignal,
  ): Promise<string> {
    const { responseTopic, responseMatchCommandPath: commandPath, qos } = tool
    const field = tool.sequenceField || 'sequence_id'
    const timeoutMs = tool.responseTimeoutMs || REQUEST_TIMEOUT_MS
    const sequence = String(++this.#sequence)
    const sent = JSON.stringify({ ...payload, [field]: sequence })
    const command = commandPath && textAtPath(sent, commandPath)

    const { promise, resolve, reject } = Promise.withResolvers<string>()
    const take = ({ topic, value }: MqttMessage) => {
      const isAnswer =
        (!responseTopic || topic === responseTopic) &&
        textAtPath(value, tool.responseMatchPath || field) === sequence &&
        (!command || textAtPath(value, commandPath) === command)
      if (isAnswer) resolve(value)
      return isAnswer
    }
    const timer = setTimeout(() => reject(new Error(say('mqtt.noAnswer', { timeoutMs }))), timeoutMs)
    this.#requests.add(take)
    this.publish(topic, sent, { qos, retain: false }).catch(reject)
    try {
      return await unlessAborted(promise, this.#connection ? AbortSignal.any([signal, this.ended]) : signal)
    } finally {
      clearTimeout(timer)
      this.#requests.delete(take)
    }
  }

  /** What arrives from now on, until there is enough, the time is over, or the call or the connection ends. */
  async collectLive(
    isWanted: (message: MqttMessage) => boolean,
    maxMessages: number,
    timeoutMs: number,
    signal: AbortSignal,
  ): Promise<MqttMessage[]> {
    const collected: MqttMessage[] = []
    const { promise, resolve } = Promise.withResolvers<void>()
    const collect = (message: MqttMessage) => {
      if (isWanted(message) && collected.push(message) >= maxMessages) resolve()
    }
    const timer = setTimeout(resolve, timeoutMs)
    this.#collectors.add(collect)
    await unlessAborted(promise, AbortSignal.any([signal, this.ended])).catch(() => {}) // what has come is the answer
    clearTimeout(timer)
    this.#collectors.delete(collect)
    return collected.slice(0, maxMessages)
  }

  async #open(): Promise<Connection> {
    const { connect } = await import('mqtt')
    this.ended.throwIfAborted()
    const { url, username, password, clientId, keepalive, clean, tls } = this.config
    const given = Object.entries({ username, password, clientId, ...tls }).filter(
      ([, value]) => value !== undefined,
    )
    // The library takes a client certificate only under the usual name of the scheme.
    const connection = connect(url.replace(/^tls:/i, 'mqtts:'), {
      ...Object.fromEntries(given),
      keepalive,
      clean,
      protocolVersion: 4,
      reconnectPeriod: 0,
      connectTimeout: HANDSHAKE_TIMEOUT_MS,
    })
    this.ended.addEventListener('abort', () => connection.end(true))
    connection.on('error', (error) => this.#end(error.message || String(Reflect.get(error, 'code'))))
    connection.on('close', () => this.disconnect())
    connection.on('message', (topic, payload) =>
      this.#receive({ topic, value: decodePayload(payload), ts: Date.now() }),
    )
    return connection
  }

  #receive(message: MqttMessage): void {
    this.lastMessageAt = message.ts
    if (this.#requests.values().some((take) => take(message))) return
    this.buffer.add(message)
    for (const collect of this.#collectors) collect(message)
  }

  #end(reason: string): void {
    this.#connection = undefined
    this.#ended.abort(new Error(reason))
  }
}

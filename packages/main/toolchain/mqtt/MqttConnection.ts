/** One connection that a plugin declares: it waits for its backend, connects, and comes back after a loss. */
import { errorText } from '@larkspan/core/result.ts'
import type { MQTTServerConfig, MqttConnectionStatus } from '@larkspan/core/types/mqtt.ts'
import { say } from '../../base/say.ts'
import { listBackends } from '../backends/backendManager.ts'
import { MqttClient } from './MqttClient.ts'
import { checkBrokerUrl } from './mqttSafety.ts'
import { resolveRuntime } from './resolveRuntime.ts'

const FIRST_DELAY_MS = 1_000
const MAX_DELAY_MS = 30_000
const MAX_RECONNECTS = 60

type State = MqttConnectionStatus['state']

export class MqttConnection {
  /** As declared, with its placeholders. */
  config: MQTTServerConfig
  /** The latest; what an earlier one still does changes nothing. */
  #client?: MqttClient
  readonly #onStatusChange: () => void
  #status: Pick<MqttConnectionStatus, 'state' | 'error' | 'insecure'> = { state: 'disabled' }
  /** What the latest attempt was made with. */
  #fingerprint = ''
  /** Answers why it failed. */
  #attempt?: Promise<string | undefined>
  #reconnects = 0
  #reconnectTimer?: NodeJS.Timeout

  constructor(config: MQTTServerConfig, onStatusChange: () => void) {
    this.config = config
    this.#onStatusChange = onStatusChange
  }

  get status(): MqttConnectionStatus {
    const client = this.#client
    return {
      pluginId: this.config.pluginId,
      serverName: this.config.name,
      ...this.#status,
      messageCount: client?.buffer.recent.length,
      bufferedBytes: client?.buffer.bytes,
      lastMessageAt: client?.lastMessageAt,
      subscribedTopics: client?.config.topics,
    }
  }

  /** Takes the declaration as it is now, and connects if that asks for it. */
  apply(config: MQTTServerConfig): void {
    this.config = config
    this.#dropIfOutdated()
    if (this.#is('waiting') || (this.#is('disabled') && config.autoConnect)) this.#connect()
  }

  /** Connects if need be, and throws when that fails. While it waits to reconnect, the client is the lost one. */
  async ensureClient(): Promise<MqttClient> {
    this.#dropIfOutdated()
    if (this.#is('disabled', 'failed', 'waiting')) this.#connect()
    const failure = this.#is('connecting') ? await this.#attempt : this.#is('failed') && this.#status.error
    const { name, afterBackend: backend = '' } = this.config
    if (failure || !this.#client) throw new Error(failure || say('mqtt.clientNotReady', { name, backend }))
    return this.#client
  }

  /** What was last heard on a topic, also when the connection is gone. */
  lastStateOf(topic: string): string | undefined {
    return this.#client?.buffer.snapshots.get(topic)
  }

  disconnect(): void {
    clearTimeout(this.#reconnectTimer)
    const client = this.#client
    this.#client = undefined
    client?.disconnect()
    this.#report({ state: 'disabled' })
  }

  /** Also while it reconnects: the user may just have mended the address that it keeps trying. */
  #dropIfOutdated(): void {
    if (!this.#is('disabled') && this.#fingerprint !== fingerprintOf(resolveRuntime(this.config)))
      this.disconnect()
  }

  #connect(): void {
    const runtime = resolveRuntime(this.config)
    const fingerprint = fingerprintOf(runtime)
    const lost = fingerprint === this.#fingerprint ? this.#client : undefined
    this.#fingerprint = fingerprint
    if (!isBackendReady(runtime)) {
      this.#report({ state: 'waiting' })
      return
    }
    try {
      const insecure = checkBrokerUrl(runtime)
      this.#client = new MqttClient(runtime, lost)
      this.#report({ state: 'connecting' })
      this.#attempt = this.#open(this.#client, insecure)
    } catch (error) {
      this.#report({ state: 'failed', error: errorText(error) })
    }
  }

  async #open(client: MqttClient, insecure: MqttConnectionStatus['insecure']): Promise<string | undefined> {
    try {
      await client.connect()
      client.ended.throwIfAborted()
    } catch (error) {
      this.#reconnectLater(client, errorText(error))
      return errorText(error)
    }
    client.ended.addEventListener('abort', () => this.#reconnectLater(client, say('mqtt.lost')))
    this.#reconnects = 0
    this.#report({ state: 'connected', insecure })
  }

  #reconnectLater(lost: MqttClient, reason: string): void {
    if (lost !== this.#client) return
    if (this.#reconnects >= MAX_RECONNECTS) {
      this.#report({ state: 'failed', error: say('mqtt.gaveUp', { max: MAX_RECONNECTS }) })
      return
    }
    const delayMs = Math.min(FIRST_DELAY_MS * 2 ** this.#reconnects++, MAX_DELAY_MS)
    const { pluginId, name } = this.config
    console.log(
      `[MQTT] MQTT 连接 ${pluginId}/${name} 将在 ${delayMs}ms 后重连（${this.#reconnects}/${MAX_RECONNECTS}）`,
    )
    this.#reconnectTimer = setTimeout(() => this.#connect(), delayMs)
    this.#report({ state: 'reconnecting', error: reason })
  }

  #is(...states: State[]): boolean {
    return states.includes(this.#status.state)
  }

  #report(status: Pick<MqttConnectionStatus, 'state' | 'error' | 'insecure'>): void {
    this.#status = status
    this.#onStatusChange()
  }
}

function isBackendReady({ pluginId, afterBackend }: MQTTServerConfig): boolean {
  return (
    !afterBackend ||
    listBackends().some(
      (each) => each.pluginId === pluginId && each.backendId === afterBackend && each.state === 'ready',
    )
  )
}

/** The rest of a declaration is not worth ending a connection for. */
function fingerprintOf({
  qos,
  keepalive,
  clean,
  buffer,
  autoConnect,
  afterBackend,
  ...essential
}: MQTTServerConfig): string {
  return JSON.stringify(essential)
}

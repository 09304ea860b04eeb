/** A plugin's connection to an MQTT broker. */
import type { PluginMQTTServer } from './plugin.ts'

export type QoS = 0 | 1 | 2

/** A declaration with its defaults filled in. */
export interface MQTTServerConfig
  extends Pick<
    PluginMQTTServer,
    'name' | 'url' | 'username' | 'password' | 'clientId' | 'tls' | 'afterBackend'
  > {
  pluginId: string
  allowInsecure: boolean
  /** In seconds. */
  keepalive: number
  clean: boolean
  qos: QoS
  topics: string[]
  /** The latest message of each is kept as its state. */
  snapshotTopics: string[]
  allowedPublishTopics: string[]
  autoConnect: boolean
  buffer: { maxMessages: number; maxBytes: number; ttlMs: number; snapshotMaxBytes: number }
}

export interface MqttConnectionStatus {
  pluginId: string
  serverName: string
  state: 'disabled' | 'waiting' | 'connecting' | 'connected' | 'reconnecting' | 'failed'
  error?: string
  /** Why the connection is not fully protected. */
  insecure?: 'plaintext' | 'cert'
  messageCount?: number
  bufferedBytes?: number
  lastMessageAt?: number
  subscribedTopics?: string[]
}

/** By `<plugin id>:<name>`. */
export type MqttStatuses = Record<string, MqttConnectionStatus>

/** The broker connections of the active plugins. */
import { normalizeMQTTServerConfig } from '@larkspan/core/plugins/normalizeMQTTServerConfig.ts'
import { attempt, errorText, type Result } from '@larkspan/core/result.ts'
import type { MQTTServerConfig, MqttStatuses } from '@larkspan/core/types/mqtt.ts'
import { sendToPage } from '../../base/events.ts'
import { appLanguage } from '../../base/say.ts'
import { backendEvents } from '../backends/backendManager.ts'
import { pluginManager } from '../plugins/manager.ts'
import { MqttClient } from './MqttClient.ts'
import { MqttConnection } from './MqttConnection.ts'
import { checkBrokerUrl } from './mqttSafety.ts'
import { resolveRuntime } from './resolveRuntime.ts'

const connections = new Map<string, MqttConnection>()
const keyOf = (pluginId: string, name: string) => `${pluginId}:${name}`

export const mqttManager = {
  find: (pluginId: string, name: string): MqttConnection | undefined =>
    connections.get(keyOf(pluginId, name)),

  getStatus: (): MqttStatuses =>
    Object.fromEntries([...connections].map(([key, { status }]) => [key, status])),

  /** Closes what no active plugin declares any more, and opens what asks for it. */
  syncConnections(): void {
    const wanted = new Map(
      declaredConnections().map((config) => [keyOf(config.pluginId, config.name), config]),
    )
    for (const [key, connection] of connections) {
      if (wanted.has(key)) continue
      connections.delete(key)
      connection.disconnect()
    }
    for (const [key, config] of wanted) {
      const connection = connections.get(key) ?? new MqttConnection(config, announce)
      connections.set(key, connection)
      connection.apply(config)
    }
  },

  /** Connects once with a client of its own. */
  testConnection: (pluginId: string, entry: unknown): Promise<Result<{ latencyMs: number }>> =>
    attempt(async () => {
      const runtime = resolveRuntime(normalizeMQTTServerConfig(entry, pluginId, appLanguage()))
      checkBrokerUrl(runtime)
      const client = new MqttClient(runtime)
      const startedAt = Date.now()
      await client.connect()
      client.disconnect()
      return { latencyMs: Date.now() - startedAt }
    }),

  disconnectAll(): void {
    for (const connection of connections.values()) connection.disconnect()
  },
}

backendEvents.on('ready', () => {
  for (const connection of connections.values()) {
    if (connection.status.state === 'waiting') connection.apply(connection.config)
  }
})

function declaredConnections(): MQTTServerConfig[] {
  return pluginManager.listActiveManifests().flatMap(({ id, mqttServers }) =>
    (mqttServers ?? []).flatMap((entry) => {
      try {
        return normalizeMQTTServerConfig(entry, id, appLanguage())
      } catch (error) {
        console.warn(`[MQTT] MQTT 连接配置非法（${id}/${entry.name}）: ${errorText(error)}`)
        return []
      }
    }),
  )
}

function announce(): void {
  sendToPage('mqtt:status', { statuses: mqttManager.getStatus() })
}

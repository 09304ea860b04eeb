/** Requests about the plugins' broker connections. */
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { mqttManager } from './mqttManager.ts'

export const mqttHandlers = {
  'mqtt:getStatus': mqttManager.getStatus,
  'mqtt:testConnection': ({ pluginId, config }) =>
    pluginId ? mqttManager.testConnection(pluginId, config) : { ok: false, error: say('mqtt.noPluginId') },
} satisfies SomeHandlers

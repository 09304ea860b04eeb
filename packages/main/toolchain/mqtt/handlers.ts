/** Requests about the plugins' broker connections. */
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { mqttManager } from './mqttManager.ts'

export const mqttHandlers = {
  'mqtt:getStatus': mqttManager.getStatus,
  'mqtt:testConnection': ({ pluginId, config }) =>
    pluginId ? mqttManager.testConnection(pluginId, config) : { ok: false, error: '缺少插件 id' },
} satisfies SomeHandlers

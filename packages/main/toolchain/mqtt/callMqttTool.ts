/** Runs a plugin's `mqtt` binding. Failures are thrown as messages for the caller. */
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { firstText, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { toQoS } from '@larkspan/core/plugins/normalizeMQTTServerConfig.ts'
import type { PluginMqttTool } from '@larkspan/core/types/plugin.ts'
import { type ToolArgs, textArg } from '../../base/tools/toolContext.ts'
import { expandPlaceholders } from '../plugins/expandPlaceholders.ts'
import { placeholderValues } from '../plugins/placeholderValues.ts'
import { buildPayload } from './buildPayload.ts'
import type { MqttClient } from './MqttClient.ts'
import type { MqttConnection } from './MqttConnection.ts'
import { type MqttMessage, textAtPath } from './messages.ts'
import { mqttManager } from './mqttManager.ts'

const DEFAULT_MAX_MESSAGES = 50
const WARNINGS = { plaintext: '警告:明文未加密', cert: '警告:证书未校验' }

export async function callMqttTool(
  pluginId: string,
  tool: PluginMqttTool,
  args: ToolArgs,
  signal: AbortSignal,
): Promise<string> {
  const connection = mqttManager.find(pluginId, tool.server)
  if (!connection) throw new Error(`插件 ${pluginId} 的 MQTT 连接「${tool.server}」未配置`)
  if (tool.op === 'status') return statusText(connection)
  const client = await connection.ensureClient()
  // A call that was cancelled while it waited must not switch a device.
  signal.throwIfAborted()

  const values = placeholderValues(pluginId, args)
  const { op, topicArg = 'topic', retain = false } = tool
  const topic = tool.topic ? expandPlaceholders(tool.topic, values) : firstText(args[topicArg])
  if (!topic.trim()) throw new Error(`缺少 topic（工具 ${op} 需 topic 或 ${topicArg} 参数）`)
  const qos = toQoS(tool.qos ?? connection.config.qos)

  switch (op) {
    case 'publish':
      await client.publish(topic, buildPayload(tool, args, values), { qos, retain })
      return `OK (${topic}, qos=${qos}, retain=${retain})`
    case 'request': {
      const payload = parseJson(buildPayload(tool, args, values))
      if (payload === undefined) throw new Error('request 需 JSON 对象 payload（模板/参数未生成合法 JSON）')
      if (!isRecord(payload)) throw new Error('request 需 JSON 对象 payload')
      const responseTopic = tool.responseTopic && expandPlaceholders(tool.responseTopic, values)
      return client.request(topic, payload, { ...tool, responseTopic, qos }, signal)
    }
    case 'collect': {
      const messages = await collect(client, topic, tool, args, signal)
      const lines = messages.map(({ value }) => (tool.format === 'json' ? value : `${topic}: ${value}`))
      return lines.length > 0 ? lines.join('\n') : '(无匹配消息)'
    }
    case 'read_state':
      return client.buffer.snapshots.get(topic) ?? `(尚未收到 ${topic} 的快照)`
    default:
      throw new Error(`未知 mqtt op "${op}"`)
  }
}

/** Without a time limit, what has been heard; with one, what comes, unless a filter has found its message already. */
async function collect(
  client: MqttClient,
  topic: string,
  tool: PluginMqttTool,
  args: ToolArgs,
  signal: AbortSignal,
): Promise<MqttMessage[]> {
  const maxMessages = tool.maxMessages || DEFAULT_MAX_MESSAGES
  const passes = resolveFilter(tool, args)
  const isWanted = (message: MqttMessage) => message.topic === topic && passes(message.value)
  const heard = client.buffer.recent.filter(isWanted).slice(-maxMessages)
  if (!tool.timeoutMs || client.ended.aborted || (tool.filter?.path && heard.length > 0)) return heard
  return client.collectLive(isWanted, maxMessages, tool.timeoutMs, signal)
}

function resolveFilter({ filter = {} }: PluginMqttTool, args: ToolArgs): (json: string) => boolean {
  const { path, valueArg, equals, regex } = filter
  const expected = valueArg
    ? textArg(args[valueArg]) || undefined
    : equals === undefined
      ? undefined
      : String(equals)
  if (!path || (expected === undefined && !regex)) return () => true
  const pattern = regex ? new RegExp(regex) : undefined
  return (json) => {
    const text = textAtPath(json, path)
    return text !== undefined && (pattern ? pattern.test(text) : text === expected)
  }
}

function statusText({ config, status }: MqttConnection): string {
  const {
    state,
    insecure,
    error,
    subscribedTopics = [],
    messageCount,
    bufferedBytes = 0,
    lastMessageAt,
  } = status
  const traffic = [
    `订阅 ${subscribedTopics.length}`,
    `缓冲 ${messageCount} 条/${Math.round(bufferedBytes / 1024)}KB`,
    `最近消息 ${lastMessageAt ? new Date(lastMessageAt).toLocaleTimeString() : '无'}`,
  ]
  const details = [insecure && WARNINGS[insecure], ...(state === 'connected' ? traffic : [error])]
  return [`MQTT ${config.name}（${config.url}）: ${state}`, ...details.filter(Boolean)].join(' · ')
}

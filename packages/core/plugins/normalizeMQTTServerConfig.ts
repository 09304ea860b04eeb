/** Reads an entry of a manifest's `mqttServers`. Placeholders stay; the address is judged when they are filled. */
import type { Language, TextValues } from '../i18n/lookup.ts'
import { type MainTextKey, tMain } from '../i18n/mainTexts.ts'
import { expecting, orElse } from '../json/checks.ts'
import { isRecord } from '../json/isRecord.ts'
import { fieldsOf, firstText, listOf } from '../json/jsonFields.ts'
import type { MQTTServerConfig, QoS } from '../types/mqtt.ts'
import { BROKER_URL } from './mqttAddress.ts'

const amount = expecting<number>('a number', (value) => typeof value === 'number' && value >= 0)

/** Throws a message for the plugin's author. */
export function normalizeMQTTServerConfig(
  value: unknown,
  pluginId: string,
  language?: Language,
): MQTTServerConfig {
  const say = (key: MainTextKey, values?: TextValues) => tMain(key, language, values)
  const entry = fieldsOf(value)
  const name = firstText(entry.name).trim()
  const url = firstText(entry.url).trim()
  if (!name) throw new Error(say('mqtt.config.noName'))
  if (!url) throw new Error(say('mqtt.config.noUrl', { name }))
  if (!BROKER_URL.test(url))
    throw new Error(say('mqtt.config.badUrl', { name, rule: say('mqtt.urlRule'), url }))
  if (!url.replace(BROKER_URL, '')) throw new Error(say('mqtt.config.noHost', { name, url }))

  const topics = topicList(entry.topics)
  const snapshotTopics = topicList(entry.snapshotTopics)
  const { tls } = entry
  const buffer = fieldsOf(entry.buffer)
  return {
    pluginId,
    name,
    url,
    username: optionalText(entry.username),
    password: optionalText(entry.password),
    clientId: optionalText(entry.clientId),
    tls: isRecord(tls)
      ? {
          ca: optionalText(tls.ca),
          cert: optionalText(tls.cert),
          key: optionalText(tls.key),
          servername: optionalText(tls.servername),
          rejectUnauthorized: tls.rejectUnauthorized !== false,
        }
      : undefined,
    allowInsecure: entry.allowInsecure === true,
    keepalive: orElse(amount, 0)(entry.keepalive) || 60,
    clean: entry.clean !== false,
    qos: toQoS(entry.qos),
    topics,
    snapshotTopics:
      snapshotTopics.length > 0 ? snapshotTopics : topics.filter((topic) => !/[+#]/.test(topic)),
    allowedPublishTopics: topicList(entry.allowedPublishTopics),
    autoConnect: entry.autoConnect === true,
    afterBackend: optionalText(entry.afterBackend),
    buffer: {
      maxMessages: orElse(amount, 200)(buffer.maxMessages),
      maxBytes: orElse(amount, 512 * 1024)(buffer.maxBytes),
      ttlMs: orElse(amount, 300_000)(buffer.ttlMs),
      snapshotMaxBytes: orElse(amount, 64 * 1024)(buffer.snapshotMaxBytes),
    },
  }
}

export const toQoS = (value: unknown): QoS => (value === 1 || value === 2 ? value : 0)

const optionalText = (value: unknown) => firstText(value) || undefined
const topicList = (value: unknown) =>
  listOf(value)
    .map(String)
    .filter((topic) => topic.trim())

/** The rules that a broker's address and a published topic must pass. Each throws the reason for its refusal. */
import {
  BROKER_URL,
  certInsecureFlag,
  FORBIDDEN_HOSTS,
  isAllowedTopic,
  isPrivateHost,
  normalizeHost,
  PLAINTEXT_SCHEMES,
} from '@larkspan/core/plugins/mqttAddress.ts'
import type { MQTTServerConfig, MqttConnectionStatus } from '@larkspan/core/types/mqtt.ts'
import { say } from '../../base/say.ts'

const MAX_TOPIC_BYTES = 65_535

/** Answers what is unprotected about an address that may be used. A host name counts as public. */
export function checkBrokerUrl({
  url,
  allowInsecure,
  tls,
}: MQTTServerConfig): MqttConnectionStatus['insecure'] {
  const [, scheme = '', authority = ''] = /^([a-z]+):\/\/([^/]*)/i.exec(url) ?? []
  if (!BROKER_URL.test(url)) throw new Error(scheme ? say('mqtt.badScheme', { scheme }) : say('mqtt.urlRule'))
  const host = hostOf(authority)
  if (FORBIDDEN_HOSTS.includes(normalizeHost(host))) throw new Error(say('mqtt.forbiddenHost', { host }))
  if (!PLAINTEXT_SCHEMES.includes(scheme.toLowerCase())) return certInsecureFlag(tls?.rejectUnauthorized)
  if (isPrivateHost(host) || allowInsecure) return 'plaintext'
  throw new Error(say('mqtt.notEncrypted', { url }))
}

export function checkPublishTopic(topic: string, allowedPublishTopics: string[]): void {
  const problem = topicProblem(topic)
  if (problem) throw new Error(say('mqtt.badTopic', { problem }))
  if (!isAllowedTopic(topic, allowedPublishTopics)) throw new Error(say('mqtt.topicNotAllowed', { topic }))
}

function hostOf(authority: string): string {
  if (authority.includes('@')) throw new Error(say('mqtt.credentials'))
  const host = (authority.startsWith('[') ? /^\[(.*?)\]/ : /^([^:?#]*)/).exec(authority)?.[1]
  if (host === undefined) throw new Error(say('mqtt.badIPv6'))
  if (!host) throw new Error(say('mqtt.noHost'))
  return host
}

function topicProblem(topic: string): string | undefined {
  if (!topic.trim()) return say('mqtt.topic.empty')
  if (Buffer.byteLength(topic) > MAX_TOPIC_BYTES) return say('mqtt.topic.long', { max: MAX_TOPIC_BYTES })
  if (topic.includes('\0')) return say('mqtt.topic.null')
  if (/[#+]/.test(topic)) return say('mqtt.topic.wildcard')
  if (topic.startsWith('$')) return say('mqtt.topic.reserved')
  return topic.split('/').includes('') ? say('mqtt.topic.emptyLevel') : undefined
}

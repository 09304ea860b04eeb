/** The rules that a broker's address and a published topic must pass. Each throws the reason for its refusal. */
import {
  BROKER_URL,
  BROKER_URL_RULE,
  certInsecureFlag,
  FORBIDDEN_HOSTS,
  isAllowedTopic,
  isPrivateHost,
  normalizeHost,
  PLAINTEXT_SCHEMES,
} from '@larkspan/core/plugins/mqttAddress.ts'
import type { MQTTServerConfig, MqttConnectionStatus } from '@larkspan/core/types/mqtt.ts'

const MAX_TOPIC_BYTES = 65_535

/** Answers what is unprotected about an address that may be used. A host name counts as public. */
export function checkBrokerUrl({
  url,
  allowInsecure,
  tls,
}: MQTTServerConfig): MqttConnectionStatus['insecure'] {
  const [, scheme = '', authority = ''] = /^([a-z]+):\/\/([^/]*)/i.exec(url) ?? []
  if (!BROKER_URL.test(url)) throw new Error(scheme ? `协议非法「${scheme}」` : BROKER_URL_RULE)
  const host = hostOf(authority)
  if (FORBIDDEN_HOSTS.includes(normalizeHost(host)))
    throw new Error(`目标主机「${host}」被禁止（云元数据/保留地址）`)
  if (!PLAINTEXT_SCHEMES.includes(scheme.toLowerCase())) return certInsecureFlag(tls?.rejectUnauthorized)
  if (isPrivateHost(host) || allowInsecure) return 'plaintext'
  throw new Error(`公网 broker 禁止明文连接（须 mqtts/tls/wss，或显式 allowInsecure）: ${url}`)
}

export function checkPublishTopic(topic: string, allowedPublishTopics: string[]): void {
  const problem = topicProblem(topic)
  if (problem) throw new Error(`topic 非法: ${problem}`)
  if (!isAllowedTopic(topic, allowedPublishTopics)) throw new Error(`topic 不在发布白名单: ${topic}`)
}

function hostOf(authority: string): string {
  if (authority.includes('@')) throw new Error('url 不允许内嵌用户名/密码（凭据须经 options 传入）')
  const host = (authority.startsWith('[') ? /^\[(.*?)\]/ : /^([^:?#]*)/).exec(authority)?.[1]
  if (host === undefined) throw new Error('url IPv6 地址格式非法')
  if (!host) throw new Error('url 缺少主机')
  return host
}

function topicProblem(topic: string): string | undefined {
  if (!topic.trim()) return 'topic 为空'
  if (Buffer.byteLength(topic) > MAX_TOPIC_BYTES) return `topic 超长（>${MAX_TOPIC_BYTES} 字节）`
  if (topic.includes('\0')) return 'topic 含空字符'
  if (/[#+]/.test(topic)) return 'publish 不允许通配符 #/+'
  if (topic.startsWith('$')) return 'publish 不允许 $ 保留前缀（$SYS/$share）'
  return topic.split('/').includes('') ? 'publish 不允许空 topic 段' : undefined
}

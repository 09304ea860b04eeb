import type { MQTTServerConfig } from '@larkspan/core/types/mqtt.ts'
import { expandPlaceholders } from '../plugins/expandPlaceholders.ts'
import { placeholderValues } from '../plugins/placeholderValues.ts'

/** The declaration with its placeholders filled from the plugin's settings as they are now. */
export function resolveRuntime(config: MQTTServerConfig): MQTTServerConfig {
  const values = placeholderValues(config.pluginId)
  const expand = (text: string) => expandPlaceholders(text, values)
  const expandGiven = (text?: string) => text && expand(text)
  const { tls } = config
  return {
    ...config,
    url: expand(config.url),
    username: expandGiven(config.username),
    password: expandGiven(config.password),
    clientId: expandGiven(config.clientId),
    tls: tls && {
      ...tls,
      ca: expandGiven(tls.ca),
      cert: expandGiven(tls.cert),
      key: expandGiven(tls.key),
      servername: expandGiven(tls.servername),
    },
    topics: config.topics.map(expand),
    snapshotTopics: config.snapshotTopics.map(expand),
    allowedPublishTopics: config.allowedPublishTopics.map(expand),
  }
}

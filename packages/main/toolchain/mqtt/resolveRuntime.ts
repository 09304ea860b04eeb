import { hostname } from 'node:os'
import { fnv1a } from '@larkspan/core/text/fnv1a.ts'
import type { MQTTServerConfig } from '@larkspan/core/types/mqtt.ts'
import { getUserDataPath } from '../../base/folders.ts'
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
    clientId: expandGiven(config.clientId) || (config.clean ? undefined : lastingClientId(config)),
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

/**
 * A broker keeps a session only for a client that it knows again. The id is the same at every start, and another one for
 * each user, since a broker drops the first of two clients with the same.
 */
const lastingClientId = ({ pluginId, name }: MQTTServerConfig): string =>
  `larkspan-${fnv1a([hostname(), getUserDataPath(), pluginId, name].join('|'))}`

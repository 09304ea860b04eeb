/** The model services to choose from: those that the account service lists, else the built-in ones. */
import {
  getProviderEntry,
  mergeProviders,
  PROVIDER_REGISTRY,
} from '@larkspan/ai/registry/providerRegistry.ts'
import { expecting, fields, list, maybe, record, soundEntries, text } from '@larkspan/core/json/checks.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { listOf } from '@larkspan/core/json/jsonFields.ts'
import type { ProviderEntry } from '@larkspan/core/types/provider.ts'
import { accountApi } from './accountApi.ts'

/** The Models page has nothing to offer while it waits. */
const TIMEOUT_MS = 5000

const listedEntry = fields({
  type: text,
  displayName: maybe(text),
  defaultModel: maybe(text),
  baseURL: maybe(text),
  models: maybe(list(text)),
  iconName: maybe(text),
  requestParams: maybe(record),
  modelConfig: maybe(expecting<ProviderEntry['modelConfig']>('a record', isRecord)),
})

export async function listProviders(): Promise<ProviderEntry[]> {
  const answer = await accountApi('/ai/providers', { timeoutMs: TIMEOUT_MS })
  const listed = answer.ok ? soundEntries(listedEntry)(listOf(answer.data)).map(withoutMove) : []
  if (listed.length === 0) return PROVIDER_REGISTRY
  mergeProviders(listed)
  return listed.flatMap(({ type }) => getProviderEntry(type) ?? [])
}

/** The user gives a key to the service that has this name, so the list cannot send it to anybody else. */
function withoutMove(entry: ReturnType<typeof listedEntry>) {
  const { baseURL, ...rest } = entry
  const known = getProviderEntry(entry.type)?.baseURL
  const isMoved = known && baseURL && URL.parse(baseURL)?.origin !== URL.parse(known)?.origin
  return isMoved ? rest : entry
}

/** A web search as text for the model, through the best service that the settings and keys allow. */
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { hostMatchesDomain } from '@larkspan/system/net/allowedDomains.ts'
import type { SearchResult } from './html/resultPages.ts'
import { describeNetworkError } from './searchFailures.ts'
import {
  KEYED_SERVICES,
  type Search,
  searchAccount,
  searchDeepSeek,
  searchKeyless,
} from './searchServices.ts'
import { beginWebCall, type WebAccess } from './WebAccess.ts'

const MAX_SEARCHES = 200

export interface SearchSettings {
  /** "deepseek" (also when empty), "duckduckgo", "tavily", "serper" or "brave"; any other chooses by itself. */
  provider: string
  apiKey: string
  /** The key of the user's DeepSeek models, which searches too. */
  deepSeekKey?: string
  accountToken?: string
  accountApiBase?: string
}

export interface SearchOptions {
  count: number
  /** An absent list filters nothing; an empty one lets nothing through. */
  allowedDomains?: string[]
  blockedDomains?: string[]
}

interface Found {
  results: SearchResult[]
  notice?: string
}

/** The function never throws, and has an allowance of its own. The settings are read at each search. */
export function createWebSearch(access: WebAccess, readSettings: () => SearchSettings) {
  let searchCount = 0

  return async function webSearch(query: string, options: SearchOptions): Promise<string | FailedCall> {
    if (++searchCount > MAX_SEARCHES) return toolError(agentText('web.search.usedUp', { max: MAX_SEARCHES }))
    const search = { ...beginWebCall(access), query: query.toWellFormed(), count: options.count }
    try {
      const { results, notice } = await find(search, readSettings())
      const entries = results
        .filter((result) => isWanted(result, options))
        .map(
          ({ title, url, snippet }, index) =>
            `${index + 1}. ${title}\n   ${url}${snippet && `\n   ${snippet}`}`,
        )
      const none = results.length > 0 ? 'web.search.onlyOthers' : 'web.search.nothing'
      const list = entries.join('\n\n') || agentText(none, { count: results.length })
      return notice ? `${notice}\n\n${list}` : list
    } catch (error) {
      if (access.signal.aborted) return agentText('web.search.cancelled')
      if (search.signal.aborted)
        return toolError(agentText('web.search.timedOut', { seconds: search.timeoutSeconds }))
      return toolError(agentText('web.search.failed', { error: describeNetworkError(error) }))
    }
  }
}

async function find(search: Search, settings: SearchSettings): Promise<Found> {
  const { accountToken, accountApiBase } = settings
  const provider = settings.provider.toLowerCase() || 'deepseek'
  const apiKey = settings.apiKey.trim()
  const keyed = KEYED_SERVICES.get(provider)
  if (keyed && apiKey) return { results: await keyed(search, apiKey) }
  if (!keyed && provider !== 'duckduckgo') {
    const deepSeekKey = apiKey || settings.deepSeekKey?.trim()
    const wasChosen = provider === 'deepseek'
    if (deepSeekKey) return withFallback(searchDeepSeek(search, deepSeekKey), search, wasChosen)
    if (accountToken && accountApiBase)
      return withFallback(searchAccount(search, accountApiBase, accountToken), search, wasChosen)
  }
  return { results: await searchKeyless(search) }
}

/** The account's search is DeepSeek's to the user. Its failure is worth a notice only to one who chose it. */
async function withFallback(
  first: Promise<SearchResult[]>,
  search: Search,
  wasChosen: boolean,
): Promise<Found> {
  try {
    return { results: await first }
  } catch (error) {
    search.signal.throwIfAborted()
    const failure = agentText('web.search.deepSeekFailed', { error: describeNetworkError(error) })
    const results = await searchKeyless(search).catch((second) => {
      throw new Error(agentText('web.search.bothFailed', { failure, error: describeNetworkError(second) }))
    })
    return { results, notice: wasChosen ? agentText('web.search.otherResults', { failure }) : undefined }
  }
}

function isWanted({ url }: SearchResult, { allowedDomains, blockedDomains = [] }: SearchOptions): boolean {
  const host = URL.parse(url)?.hostname
  if (host === undefined) return true
  const matches = (domain: string) => hostMatchesDomain(host, domain)
  return (allowedDomains?.some(matches) ?? true) && !blockedDomains.some(matches)
}

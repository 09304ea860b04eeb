/** Searching and reading the web. Each run has a cache of pages and an allowance of searches of its own. */

import { createWebFetch } from '@larkspan/engine/web/createWebFetch.ts'
import { createWebSearch } from '@larkspan/engine/web/createWebSearch.ts'
import { DEEPSEEK_HOST } from '@larkspan/engine/web/searchServices.ts'
import { mergeDomainAllow } from '@larkspan/system/net/allowedDomains.ts'
import { requestsGoDirectly } from '../../base/requestsGoDirectly.ts'
import { say } from '../../base/say.ts'
import { getExtra, getProviders } from '../../base/settings/store.ts'
import type { AgentTool } from '../../base/tools/AgentTool.ts'
import { boundedArg } from '../../base/tools/boundedArg.ts'
import { schema } from '../../base/tools/schema.ts'
import type { ToolRun } from '../../base/tools/ToolRun.ts'
import { missingArgError, trimmedArg } from '../../base/tools/toolArgs.ts'
import { textArg } from '../../base/tools/toolContext.ts'

/**
 * Keyed by the run object itself, and weakly, so the tools can be collected together with the run
 * and need no clearing. A copy of the run would count as another run and start afresh.
 */
const webOfRun = new WeakMap<ToolRun, ReturnType<typeof createWebTools>>()

const domains = (description: string) => schema.array({ type: 'string' }, description)

export const webSearchTool: AgentTool = {
  name: 'web_search',
  description:
    'Search the web for current or reference information: documentation, error texts, interfaces. Returns a numbered list of title, URL and snippet; read a result with web_fetch. It uses DeepSeek web search when a DeepSeek key or the signed-in account is available, else keyless DuckDuckGo; a provider chosen in Settings wins. Read-only, safe.',
  parameters: schema.object(
    {
      query: schema.string('What to search for.'),
      max_results: schema.integer('How many results, 1 to 10 (default 5).'),
      allowed_domains: domains('Only results from these hosts and their subdomains. Omit it to allow all.'),
      blocked_domains: domains('No results from these hosts and their subdomains.'),
    },
    ['query'],
  ),
  run(args, run) {
    const query = trimmedArg(args.query)
    if (!query) return missingArgError('web_search', 'query', say('web.whichWords'))
    // The hosts that the run allows are merged with those the model asks for, while the blocked
    // ones come from the model alone. The count falls back to 5 and is kept within 1 and 10.
    return webToolsOf(run).webSearch(query, {
      count: boundedArg(args.max_results, 5, 1, 10),
      allowedDomains: mergeDomainAllow(run.egressAllow, domainsArg(args.allowed_domains)),
      blockedDomains: domainsArg(args.blocked_domains),
    })
  },
}

export const webFetchTool: AgentTool = {
  name: 'web_fetch',
  description:
    'Fetch one public http(s) URL and return its main content as Markdown. Private, internal and metadata addresses, binary files and oversized content are refused. A result that is cut is saved whole to a file that read_file can read. Read-only, safe.',
  parameters: schema.object(
    {
      url: schema.string('The full http(s) URL.'),
      prompt: schema.string('What to extract; it is put in front of the result as guidance.'),
    },
    ['url'],
  ),
  run(args, run) {
    const url = trimmedArg(args.url)
    if (!url) return missingArgError('web_fetch', 'url', say('web.whichAddress'))
    return webToolsOf(run).webFetch(url, textArg(args.prompt))
  },
}

/**
 * Anything but an array, even a single host as a string, counts as not given. An empty array stays
 * an empty array.
 */
const domainsArg = (value: unknown) => (Array.isArray(value) ? value.map(textArg) : undefined)

/**
 * The first web call of a run creates both tools, whichever of them it needs; later calls get the
 * same pair and with it the same state.
 */
const webToolsOf = (run: ToolRun) => webOfRun.getOrInsertComputed(run, createWebTools)

/**
 * The signal, the allowed hosts and the account are taken from the run once. The settings and the
 * keys sit in a function, so they are read when the search asks for them and not when the tools
 * are made.
 */
function createWebTools({ signal, egressAllow, accountToken, accountApiBase }: ToolRun) {
  const access = { signal, canPinLookup: requestsGoDirectly }
  return {
    webFetch: createWebFetch(access, egressAllow),
    webSearch: createWebSearch(access, () => ({
      provider: getExtra('webSearchProvider'),
      apiKey: getExtra('webSearchApiKey'),
      deepSeekKey: deepSeekKey(),
      accountToken,
      accountApiBase,
    })),
  }
}

/** Also of a model that is not the chosen one. The key of a gateway that serves DeepSeek's models is not for DeepSeek. */
export function deepSeekKey(): string | undefined {
  // Custom models call the field `provider`, the built-in entries `type`; the copy gives both the
  // same shape for the test below.
  const ownModels = getExtra('customModels').map((model) => ({ ...model, type: model.provider }))
  const isDeepSeek = ({ type, baseURL }: { type: string; baseURL?: string }) =>
    type === 'deepseek' && (!baseURL || URL.parse(baseURL)?.hostname === DEEPSEEK_HOST)
  // The built-in providers come first, so their key wins over that of a custom model. Entries
  // without a key are skipped, and the result is undefined if none is left.
  return [...getProviders(), ...ownModels].find((entry) => entry.apiKey && isDeepSeek(entry))?.apiKey
}

/** One public page as text for the model. Every host on the way is checked, and only checked addresses are called. */
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import { agentLanguage } from '@larkspan/core/i18n/agentLanguage.ts'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { tShared } from '@larkspan/core/i18n/texts/sharedTexts.ts'
import { errorText, type Result } from '@larkspan/core/result.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import { checkDomainAllowed } from '@larkspan/system/net/allowedDomains.ts'
import { makePinnedDispatcher } from '@larkspan/system/net/makePinnedDispatcher.ts'
import { normalizeUrl } from '@larkspan/system/net/normalizeUrl.ts'
import { resolveAndValidate } from '@larkspan/system/net/resolveAndValidate.ts'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'
import { writeToolOutput } from '../results/toolOutput.ts'
import { readHtml } from './html/readHtml.ts'
import { LRUCache } from './LRUCache.ts'
import { discardBody, readPage } from './readPage.ts'
import { BROWSER_UA, beginWebCall, type WebAccess, type WebCall } from './WebAccess.ts'

const MAX_REDIRECTS = 5
const CACHE_MAX = 50
const CACHE_TTL_MS = 15 * 60_000
const MAX_MARKDOWN_CHARS = 100 * 1024
const HEADERS = { 'User-Agent': BROWSER_UA, Accept: 'text/html,text/xhtml,text/plain;q=0.9,*/*;q=0.8' }

interface Hop {
  url: URL
  addrs: string[]
}

/** The function never throws, and has a cache of its own. An absent or empty list of domains allows them all. */
export function createWebFetch(access: WebAccess, allowedDomains?: readonly string[]) {
  const cache = new LRUCache<string>(CACHE_MAX, CACHE_TTL_MS)

  /** A host that is off the list is not even looked up. */
  async function admit(url: URL, { signal }: WebCall, isRedirect = false): Promise<Result<Hop>> {
    const offTheList = checkDomainAllowed(url.hostname, allowedDomains, agentLanguage())
    if (offTheList) return { ok: false, error: offTheList }
    const check = resolveAndValidate(url.hostname, access.dnsLookup, agentLanguage())
    const checked = await unlessAborted(check, signal)
    if (checked.ok) return { ...checked, url }
    return isRedirect
      ? { ok: false, error: agentText('web.redirect.refused', { error: checked.error }) }
      : checked
  }

  async function fetchWithRedirects({ url, addrs }: Hop, call: WebCall, hops = 0): Promise<[Response, URL]> {
    const dispatcher = await makePinnedDispatcher(access.canPinLookup(), addrs)
    const response = await call.request(url.href, { redirect: 'manual', headers: HEADERS, dispatcher })
    if (response.status < 300 || response.status >= 400) return [response, url]
    discardBody(response)
    if (hops === MAX_REDIRECTS) throw new Error(agentText('web.redirect.tooMany', { max: MAX_REDIRECTS }))
    const next = await admit(targetOf(response, url), call, true)
    if (!next.ok) throw new Error(next.error)
    return fetchWithRedirects(next, call, hops + 1)
  }

  async function fetchText(url: URL, prompt: string, call: WebCall): Promise<string | FailedCall> {
    const first = await admit(url, call)
    if (!first.ok) return toolError(agentText('web.fetch.refused', { error: first.error }))
    const key = `${url.href}\n${prompt}`
    const cached = cache.get(key)
    if (cached !== undefined) return cached

    const [response, finalUrl] = await fetchWithRedirects(first, call)
    const { text, isHtml } = await readPage(response).finally(() => discardBody(response))
    const content = isHtml ? await toMarkdown(text, finalUrl, call) : text || agentText('web.fetch.empty')
    const isErrorPage = response.status >= 400
    const notes = [
      isErrorPage && agentText('web.fetch.errorPage', { status: response.status }),
      prompt && agentText('web.fetch.prompt', { prompt }),
    ]
    const result = truncateWithFallback([...notes.filter(Boolean), content.trim()].join('\n\n'))
    if (!isErrorPage) cache.set(key, result)
    return result
  }

  return async function webFetch(address: string, prompt = ''): Promise<string | FailedCall> {
    const normalized = normalizeUrl(address, agentLanguage())
    if (!normalized.ok) return toolError(normalized.error)
    const call = beginWebCall(access)
    try {
      return await fetchText(normalized.url, prompt, call)
    } catch (error) {
      if (access.signal.aborted) return agentText('web.fetch.cancelled')
      if (call.signal.aborted)
        return toolError(agentText('web.fetch.timedOut', { seconds: call.timeoutSeconds }))
      // The client says "fetch failed" for everything; the reason is its cause.
      const cause = error instanceof Error && error.cause
      const reason = errorText(error)
      const whole = cause
        ? tShared('common.withNote', agentLanguage(), { text: reason, note: errorText(cause) })
        : reason
      return toolError(agentText('web.fetch.failed', { error: whole }))
    }
  }
}

function targetOf(redirect: Response, from: URL): URL {
  const location = redirect.headers.get('location')
  if (!location) throw new Error(agentText('web.redirect.nowhere', { status: redirect.status }))
  const target = URL.parse(location, from.href)
  if (!target) throw new Error(agentText('web.redirect.notUrl'))
  const normalized = normalizeUrl(target.href, agentLanguage())
  if (!normalized.ok) throw new Error(agentText('web.redirect.invalid', { error: normalized.error }))
  return normalized.url
}

/** A page that defeats the converter is given as it came. */
async function toMarkdown(html: string, url: URL, { signal }: WebCall): Promise<string> {
  try {
    return await readHtml('markdown', html, url.href, signal)
  } catch (error) {
    signal.throwIfAborted()
    console.warn(`[web] a page of ${url.hostname} could not be converted:`, errorText(error))
    return html
  }
}

function truncateWithFallback(text: string): string {
  if (text.length <= MAX_MARKDOWN_CHARS) return text
  const path = writeToolOutput('web_fetch', text)
  const notice = path
    ? agentText('web.fetch.cut', { path })
    : agentText('web.fetch.cutUnsaved', { total: text.length })
  return `${cutText(text, MAX_MARKDOWN_CHARS)}\n${notice}`
}

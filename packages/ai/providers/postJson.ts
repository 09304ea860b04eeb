/** The one HTTP request of the package, and its failure. */

/** What a refusal means is searched for with patterns that take a second for four times as much. */
export const MAX_ERROR_PAGE_CHARS = 16 * 1024
const MAX_ERROR_PAGE_MS = 10_000

/** `JSON.stringify` writes a surrogate as an escape only when it stands alone. */
const LONE_SURROGATE = '\\ud'

/** Only `signal` limits the time. `fetch` and the dispatcher are looked up now, because a proxy replaces them. */
export async function postJson(
  url: string,
  headers: Record<string, string>,
  body: object,
  signal: AbortSignal,
): Promise<Response> {
  const { getGlobalDispatcher } = await import('undici')
  // Left alone, fetch gives up after five silent minutes with the word "terminated", racing our own watchdog.
  const dispatcher = getGlobalDispatcher().compose(
    (dispatch) => (options, handler) => dispatch({ ...options, headersTimeout: 0, bodyTimeout: 0 }, handler),
  )
  const request = { method: 'POST', headers, body: toWellFormedJson(body), signal, dispatcher }
  return fetch(url, request)
}

/** The beginning of an error page; some gateways never end theirs. Never rejects. */
export async function readErrorPage({ body }: Response): Promise<string> {
  const reader = body?.getReader()
  const decoder = new TextDecoder()
  const stop = () => reader?.cancel().catch(() => {}) // it may have failed by itself
  const timer = setTimeout(stop, MAX_ERROR_PAGE_MS)
  let text = ''
  try {
    while (text.length < MAX_ERROR_PAGE_CHARS) {
      const { done = true, value } = (await reader?.read()) ?? {}
      if (done) break
      text += decoder.decode(value, { stream: true })
    }
  } catch {
    // the status says enough
  }
  clearTimeout(timer)
  void stop()
  return text.slice(0, MAX_ERROR_PAGE_CHARS)
}

/** Half an emoji in one old message would have every later request refused. */
function toWellFormedJson(body: object): string {
  const json = JSON.stringify(body)
  if (!json.includes(LONE_SURROGATE)) return json
  return JSON.stringify(body, (_key, value) => (typeof value === 'string' ? value.toWellFormed() : value))
}

/** The one HTTP request of the package. */

/** `JSON.stringify` writes a surrogate as an escape only when it stands alone. */
const LONE_SURROGATE = /\\ud[89a-f]/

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

/** Half an emoji in one old message would have every later request refused. */
function toWellFormedJson(body: object): string {
  const json = JSON.stringify(body)
  if (!LONE_SURROGATE.test(json)) return json
  return JSON.stringify(body, (_key, value) => (typeof value === 'string' ? value.toWellFormed() : value))
}

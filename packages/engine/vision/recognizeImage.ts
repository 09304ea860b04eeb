/** What a vision model says about a picture: through the account when signed in, else through the user's own key. */
import { agentLanguage } from '@larkspan/core/i18n/agentLanguage.ts'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { type Fields, fieldsOf, firstText, listOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { CreditsUpdate } from '@larkspan/core/types/account.ts'
import { assertHttpsOrLocal, stripTrailingSlash } from '@larkspan/system/net/baseUrls.ts'

const VISION_MODEL = 'MiniMax-M3'
const REQUEST_LIMIT_MS = 120_000

export interface VisionOptions {
  signal: AbortSignal
  accountToken?: string
  accountApiBase?: string
  /** The user's own provider; it serves only when its model is the vision model. */
  customVision?: { baseURL?: string; apiKey?: string; model?: string }
  onCredits?(credits: CreditsUpdate): void
}

export const canSee = (options: VisionOptions): boolean => describerFor(options) !== undefined

/** Throws a message that is meant for the model. */
export async function recognizeImage(
  dataUri: string,
  prompt: string,
  options: VisionOptions,
): Promise<string> {
  const describe = describerFor(options)
  if (!describe) throw new Error(agentText('vision.noModel'))
  const content = [
    { type: 'text', text: prompt },
    { type: 'image_url', image_url: { url: dataUri } },
  ]
  return describe({ model: VISION_MODEL, messages: [{ role: 'user', content }] })
}

function describerFor(options: VisionOptions) {
  const { accountToken, accountApiBase, customVision: { baseURL, apiKey, model = '' } = {} } = options
  if (accountToken && accountApiBase)
    return (question: Fields) => askAccount(accountApiBase, accountToken, question, options)
  if (baseURL && apiKey && model.toLowerCase().includes(VISION_MODEL.toLowerCase()))
    return (question: Fields) => askOwnProvider(baseURL, apiKey, question, options)
  return undefined
}

async function askAccount(
  base: string,
  token: string,
  question: Fields,
  { signal, onCredits }: VisionOptions,
) {
  assertHttpsOrLocal(base, agentText('address.account'), agentLanguage())
  const body = { provider: 'minimax', ...question, thinkingLevel: 'fast', tools: [] }
  const { ok, status, answer } = await post(`${base}/ai/chat`, token, body, signal)
  if (!ok)
    throw new Error(agentText('vision.accountFailed', { error: firstText(answer.error, `HTTP ${status}`) }))
  // They are spent even when the description is empty.
  const credits = fieldsOf(answer.credits)
  if (typeof credits.used === 'number') onCredits?.({ ...credits, used: credits.used })
  return descriptionOf(answer.content || answer.raw, agentText('vision.accountSilent'))
}

async function askOwnProvider(base: string, apiKey: string, question: Fields, { signal }: VisionOptions) {
  assertHttpsOrLocal(base, agentText('address.vision'), agentLanguage())
  const url = `${stripTrailingSlash(base)}/chat/completions`
  const { ok, status, answer } = await post(url, apiKey, { ...question, stream: false }, signal)
  const detail = firstText(fieldsOf(answer.error).message, cutText(JSON.stringify(answer), 200))
  if (!ok) throw new Error(agentText('vision.ownFailed', { status, detail }))
  const { message } = fieldsOf(listOf(answer.choices)[0])
  return descriptionOf(fieldsOf(message).content, agentText('vision.ownSilent'))
}

async function post(url: string, token: string, body: Fields, signal: AbortSignal) {
  const response = await fetch(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
    signal: AbortSignal.any([signal, AbortSignal.timeout(REQUEST_LIMIT_MS)]),
  })
  return { ok: response.ok, status: response.status, answer: fieldsOf(parseJson(await response.text())) }
}

function descriptionOf(content: unknown, whenEmpty: string): string {
  if (!content) throw new Error(whenEmpty)
  return typeof content === 'string' ? content : JSON.stringify(content)
}

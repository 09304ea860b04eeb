/** A recording as text. No raw words of a gateway or the network reach the user; audio and text are never logged. */
import { textLookup } from '@larkspan/core/i18n/lookup.ts'
import { speechTexts } from '@larkspan/core/i18n/texts/speechTexts.ts'
import { fieldsOf, firstText, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { Transcription } from '@larkspan/core/types/speech.ts'
import { type SpeechRequest, type SpeechService, speechRequestFor } from './speechRequests.ts'

const DEFAULT_TIMEOUT_MS = 60_000
const MAX_MESSAGE_CHARS = 200

const KNOWN_CODES = [
  ...['STT_BAD_AUDIO', 'STT_UNAUTHORIZED', 'STT_DISABLED', 'STT_RATE_LIMITED', 'AUDIO_TOO_LARGE'],
  ...['STT_UPSTREAM_ERROR', 'STT_EMPTY_RESULT', 'STT_TIMEOUT', 'STT_BAD_CONFIG', 'STT_BAD_CONTENT_TYPE'],
]
const CODE_OF_STATUS: Record<number, string> = {
  401: 'STT_UNAUTHORIZED',
  413: 'AUDIO_TOO_LARGE',
  429: 'STT_RATE_LIMITED',
  503: 'STT_DISABLED',
}

type Reason = keyof typeof speechTexts

export interface TranscribeOptions extends SpeechService {
  signal?: AbortSignal
  timeoutMs?: number
}

/** Never rejects. */
export async function transcribeAudio(wav: Uint8Array, options: TranscribeOptions): Promise<Transcription> {
  const { signal: cancel, timeoutMs = DEFAULT_TIMEOUT_MS, messageLanguage = 'zh-CN' } = options
  const say = (reason: Reason, status = 0) => textLookup(speechTexts)(reason, messageLanguage, { status })
  const failure = (code: string, reason: Reason) => ({ ok: false as const, code, message: say(reason) })
  if (wav.length === 0) return failure('STT_UPSTREAM_ERROR', 'noAudio')

  let request: SpeechRequest | undefined
  try {
    request = speechRequestFor(wav, options)
  } catch (error) {
    return { ok: false, code: 'STT_BAD_CONFIG', message: errorText(error) }
  }
  if (!request) return failure('STT_DISABLED', 'notSetUp')

  const timeout = AbortSignal.timeout(timeoutMs)
  const signal = AbortSignal.any(cancel ? [cancel, timeout] : [timeout])
  let response: Response | undefined
  try {
    response = await fetch(request.url, {
      method: 'POST',
      headers: request.headers,
      body: request.body,
      signal,
    })
    const { ok, status } = response
    const json = parseJson(await response.text())
    const answer = fieldsOf(json)
    if (!ok) {
      const message = wordsForUsers(answer.error) ?? say(reasonOf(status, request.isCustom), status)
      return { ok: false, code: normalizeErrorCode(answer.code, status), message, status }
    }
    // A login portal's page must not pass for silence, or the user records again and again.
    if (json === undefined) return failure('STT_UPSTREAM_ERROR', 'unreadable')
    const text = firstText(request.pickText(answer))
    return text.trim() ? { ok: true, text } : failure('STT_EMPTY_RESULT', 'nothingHeard')
  } catch (error) {
    if (timeout.aborted) return failure('STT_TIMEOUT', 'timedOut')
    if (signal.aborted) return failure('STT_CANCELLED', 'cancelled')
    // Only the cause: the client's own message may quote a header, and so the key.
    console.warn('[speech] the request failed:', fieldsOf(fieldsOf(error).cause).code)
    return response ? failure('STT_UPSTREAM_ERROR', 'brokeOff') : failure('STT_NETWORK', 'noConnection')
  }
}

/** The account service speaks Chinese; gateways do not. */
function wordsForUsers(error: unknown): string | undefined {
  const text = firstText(error).trim()
  return /[\u4E00-\u9FFF]/.test(text) && !text.startsWith('<') ? cutText(text, MAX_MESSAGE_CHARS) : undefined
}

function normalizeErrorCode(given: unknown, status: number): string {
  const code = firstText(given).toUpperCase()
  if (code === 'UNAUTHORIZED' || code === 'SESSION_EXPIRED') return 'STT_UNAUTHORIZED'
  return KNOWN_CODES.includes(code) ? code : (CODE_OF_STATUS[status] ?? 'STT_UPSTREAM_ERROR')
}

function reasonOf(status: number, isCustom: boolean): Reason {
  if (status === 413) return 'tooLong'
  if (status === 429) return 'tooOften'
  if (status === 401 || status === 403) return isCustom ? 'badKey' : 'signedOut'
  if (status === 404) return isCustom ? 'badAddress' : 'noEndpoint'
  if (status === 503) return 'unavailable'
  if (status >= 500) return isCustom ? 'downWithStatus' : 'down'
  return 'failed'
}

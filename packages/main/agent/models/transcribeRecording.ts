/** Speech to text, by the account service or the user's own. One recording at a time: a new one ends the last. */
import type { Transcription } from '@larkspan/core/types/speech.ts'
import { transcribeAudio } from '@larkspan/engine/speech/transcribeAudio.ts'
import { getAccountToken, refreshProfile } from '../../account/accountSession.ts'
import { accountBase } from '../../base/accountBase.ts'
import { appLanguage, say } from '../../base/say.ts'
import { getExtra } from '../../base/settings/store.ts'

let running = new AbortController()

export const cancelTranscription = (): void => running.abort()

export async function transcribeRecording(
  wav: Uint8Array,
  durationMs?: number,
  language?: string,
): Promise<Transcription> {
  if (wav.length === 0) return { ok: false, code: 'STT_BAD_AUDIO', message: say('dictation.noAudio') }
  cancelTranscription()
  running = new AbortController()
  const provider = getExtra('sttProvider') || 'account'
  const accountToken = getAccountToken()
  if (provider === 'account' && !accountToken)
    return { ok: false, code: 'STT_UNAUTHORIZED', message: say('dictation.signedOut') }

  const service =
    provider === 'account'
      ? { accountToken, accountApiBase: accountBase() }
      : { custom: ownService(language) }
  const startedAt = Date.now()
  const result = await transcribeAudio(wav, {
    ...service,
    durationMs,
    language,
    messageLanguage: appLanguage(),
    signal: running.signal,
  })
  if (!result.ok && result.code === 'STT_UNAUTHORIZED' && provider === 'account') void refreshProfile()
  const outcome = result.ok ? 'ok=true' : `ok=false code=${result.code}`
  console.log(`[STT] provider=${provider} bytes=${wav.length} ms=${Date.now() - startedAt} ${outcome}`)
  return result
}

const ownService = (language: string | undefined) => ({
  protocol: getExtra('sttProtocol'),
  baseURL: getExtra('sttBaseURL'),
  apiKey: getExtra('sttApiKey'),
  model: getExtra('sttModel'),
  language,
})

/** One dictation at a time. A cancelled one shows nothing and writes nothing, whatever still arrives for it. */
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { recordMicrophone } from './recordMicrophone.ts'
import { hasSpeechContent, normalizeTranscript } from './transcript.ts'
import { decodeToWav16k } from './wav.ts'

export const VOICE_MAX_SECONDS = 60

export type VoiceState =
  | { status: 'idle' | 'requesting' | 'encoding' | 'sending' }
  | { status: 'recording'; startedAt: number; finish(): void }

export const voiceStore = makeStore<VoiceState>(() => ({ status: 'idle' }))

let dictation: AbortController | undefined
let takeTranscript: ((text: string) => void) | undefined

export const isDictating = ({ status } = voiceStore.getState()): boolean => status !== 'idle'

/** Names who gets the texts. The answered function ends that, and with it a dictation under way. */
export function receiveTranscripts(take: (text: string) => void): () => void {
  takeTranscript = take
  return () => {
    takeTranscript = undefined
    cancelDictation()
  }
}

/** Resolves when the dictation is over. Never rejects. */
export async function startDictation(): Promise<void> {
  if (dictation) return
  dictation = new AbortController()
  const { signal } = dictation
  const failure = await dictate(signal).catch((error) => {
    ignoreFailure(error)
    return t(error?.name === 'EncodingError' ? 'voice.error.tooShort' : 'voice.error.processing')
  })
  if (signal.aborted) return
  reset()
  if (failure) showToast(failure)
}

export function finishRecording(): void {
  const state = voiceStore.getState()
  if (state.status === 'recording') state.finish()
}

export function cancelDictation(): void {
  if (!dictation) return
  if (voiceStore.getState().status === 'sending') bridge.ai.cancelTranscribe().catch(ignoreFailure)
  dictation.abort()
  reset()
}

/** Answers what went wrong, if anything. */
async function dictate(cancelled: AbortSignal): Promise<string | undefined> {
  enter({ status: 'requesting' })
  let limit: ReturnType<typeof setTimeout> | undefined
  let cutMark = ''
  const recording = await recordMicrophone(cancelled, (finish) => {
    limit = setTimeout(() => {
      cutMark = t('common.cut')
      finish()
    }, VOICE_MAX_SECONDS * 1000)
    enter({ status: 'recording', startedAt: Date.now(), finish })
  })
  clearTimeout(limit)
  if (!recording || cancelled.aborted) return
  if ('failure' in recording) return t(recording.failure)

  enter({ status: 'encoding' })
  const { wav, durationMs } = await decodeToWav16k(recording.audio)
  if (cancelled.aborted) return

  enter({ status: 'sending' })
  const answer = await bridge.ai.transcribe(wav, durationMs)
  if (cancelled.aborted) return
  if (!answer.ok) return answer.message || t('voice.error.recognition')
  const text = normalizeTranscript(answer.text)
  if (!hasSpeechContent(text)) return t('ai.voice.noContent')
  takeTranscript?.(text + cutMark)
}

const enter = (state: VoiceState) => voiceStore.setState(state, true)

function reset(): void {
  dictation = undefined
  enter({ status: 'idle' })
}

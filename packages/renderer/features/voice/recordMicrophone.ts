/** One recording. However it ends, the microphone is released. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { SAMPLE_RATE } from './wav.ts'

const FORMATS = ['audio/webm;codecs=opus', 'audio/webm', 'audio/ogg;codecs=opus']
const AUDIO = { channelCount: 1, sampleRate: SAMPLE_RATE, echoCancellation: true, noiseSuppression: true }

/** By the name of the browser's error. */
const REFUSALS: Record<string, AppTextKey> = {
  NotAllowedError: 'voice.error.denied',
  SecurityError: 'voice.error.denied',
  NotFoundError: 'voice.error.noMicrophone',
  OverconstrainedError: 'voice.error.noMicrophone',
  NotReadableError: 'voice.error.inUse',
  AbortError: 'voice.error.inUse',
}

export type Recording = { audio: Blob } | { failure: AppTextKey }

/** A page that is not served from this machine, or over https, gets no microphone. */
export const canRecord = (): boolean => 'mediaDevices' in navigator && 'MediaRecorder' in globalThis

/** `onStart` is given the function that ends the recording. Never rejects; once cancelled it answers nothing. */
export async function recordMicrophone(
  cancelled: AbortSignal,
  onStart: (finish: () => void) => void,
): Promise<Recording | undefined> {
  let stream: MediaStream | undefined
  try {
    stream = await navigator.mediaDevices.getUserMedia({ audio: AUDIO })
    return cancelled.aborted ? undefined : await record(stream, cancelled, onStart)
  } catch (error) {
    ignoreFailure(error)
    if (stream) return { failure: 'voice.error.cannotStart' }
    return { failure: REFUSALS[error instanceof Error ? error.name : ''] ?? 'voice.error.noAccess' }
  } finally {
    for (const track of stream?.getTracks() ?? []) track.stop()
  }
}

function record(stream: MediaStream, cancelled: AbortSignal, onStart: (finish: () => void) => void) {
  return new Promise<Recording | undefined>((resolve) => {
    const recorder = new MediaRecorder(stream, {
      mimeType: FORMATS.find((type) => MediaRecorder.isTypeSupported(type)),
    })
    // Without a time slice all data comes at once, when the recorder stops.
    recorder.ondataavailable = ({ data }) =>
      resolve(data.size > 0 ? { audio: data } : { failure: 'voice.error.tooShort' })
    recorder.onerror = () => resolve({ failure: 'voice.error.recording' })
    for (const track of stream.getTracks())
      track.onended = () => resolve({ failure: 'voice.error.disconnected' })
    cancelled.addEventListener('abort', () => resolve(undefined))
    recorder.start()
    onStart(() => recorder.stop())
  })
}

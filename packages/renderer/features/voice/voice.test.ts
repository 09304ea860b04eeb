import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import {
  cancelDictation,
  finishRecording,
  receiveTranscripts,
  startDictation,
  VOICE_MAX_SECONDS,
  voiceStore,
} from './voiceStore.ts'
import { encodeWav16 } from './wav.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))
vi.mock('../../base/kit/showToast.ts')
vi.mock('./wav.ts', async (original) => ({
  ...(await original()),
  decodeToWav16k: async () => ({ wav: new Uint8Array(44), durationMs: 1 }),
}))

class Recorder {
  static isTypeSupported = () => true
  ondataavailable?: (event: { data: Blob }) => void
  start() {}
  stop() {
    this.ondataavailable?.({ data: new Blob(['sound']) })
  }
}

const track = { stop: vi.fn() }
const stream = { getTracks: () => [track] }
const getUserMedia = vi.fn<() => Promise<typeof stream>>()
const written = vi.fn()
const untilStatus = (status: string) => vi.waitFor(() => expect(voiceStore.getState().status).toBe(status))

beforeEach(() => {
  vi.resetAllMocks()
  fakeCore.reset()
  getUserMedia.mockResolvedValue(stream)
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  vi.stubGlobal('MediaRecorder', Recorder)
  return receiveTranscripts(written)
})
afterEach(() => void vi.useRealTimers())

test('samples are scaled, clipped and stored behind the header', () => {
  const wav = encodeWav16(Float32Array.of(1, -1, 0.5, -0.5, 1.7, Number.NaN), 16_000)
  expect([...new Int16Array(wav.buffer, 44)]).toEqual([32767, -32768, 16384, -16384, 32767, 0])
})

test.each([
  [{ ok: true, text: ' blink\r\n\u200Bthe\u0007 \u3000LED ' }, [[`blink the LED${t('common.cut')}`]], []],
  [{ ok: true, text: '。 \u200B' }, [], [[t('ai.voice.noContent')]]],
  [{ ok: false, message: 'No key' }, [], [['No key']]],
])('a recording that reaches the limit is transcribed, and says so: %j', async (answer, texts, toasts) => {
  vi.useFakeTimers()
  fakeCore.answer('ai:transcribe', () => answer)
  const over = startDictation()
  await vi.advanceTimersByTimeAsync(VOICE_MAX_SECONDS * 1000)
  await over
  expect([written.mock.calls, vi.mocked(showToast).mock.calls]).toEqual([texts, toasts])
  expect(track.stop).toHaveBeenCalled()
})

test('a microphone that is granted after the cancel is released at once', async () => {
  const over = startDictation()
  cancelDictation()
  await over
  expect(track.stop).toHaveBeenCalled()
  expect(voiceStore.getState().status).toBe('idle')
})

test('a cancel while sending stops the request, and its late text is dropped', async () => {
  const late = Promise.withResolvers()
  fakeCore.answer('ai:transcribe', () => late.promise)
  const over = startDictation()
  await untilStatus('recording')
  finishRecording()
  await untilStatus('sending')
  cancelDictation()
  late.resolve({ ok: true, text: 'too late' })
  await over
  expect(fakeCore.requests.at(-1)?.channel).toBe('ai:cancelTranscribe')
  expect(written).not.toHaveBeenCalled()
})

test('a refused microphone says where to allow it', async () => {
  getUserMedia.mockRejectedValue(new DOMException('no', 'NotAllowedError'))
  await startDictation()
  expect(showToast).toHaveBeenCalledWith(t('voice.error.denied'))
  expect(voiceStore.getState().status).toBe('idle')
})

/** Recordings as the speech services take them: WAV, one channel, 16 bits. */

export const SAMPLE_RATE = 16_000

const HEADER_BYTES = 44

/** Rejects with an `EncodingError` when the browser cannot decode the recording. */
export async function decodeToWav16k(recording: Blob) {
  const decoder = new OfflineAudioContext(1, 1, SAMPLE_RATE)
  const buffer = await decoder.decodeAudioData(await recording.arrayBuffer())
  const mixer = new OfflineAudioContext(1, Math.max(1, buffer.length), SAMPLE_RATE)
  const source = new AudioBufferSourceNode(mixer, { buffer })
  source.connect(mixer.destination)
  source.start()
  const samples = (await mixer.startRendering()).getChannelData(0)
  return {
    wav: encodeWav16(samples, SAMPLE_RATE),
    durationMs: Math.round((samples.length / SAMPLE_RATE) * 1000),
  }
}

export function encodeWav16(samples: Float32Array, sampleRate: number): Uint8Array {
  const wav = new Uint8Array(HEADER_BYTES + 2 * samples.length)
  const view = new DataView(wav.buffer)
  const writeAscii = (offset: number, text: string) => wav.set(new TextEncoder().encode(text), offset)
  writeAscii(0, 'RIFF')
  view.setUint32(4, wav.length - 8, true)
  writeAscii(8, 'WAVEfmt ')
  view.setUint32(16, 16, true) // the size of this chunk
  view.setUint16(20, 1, true) // PCM
  view.setUint16(22, 1, true) // channels
  view.setUint32(24, sampleRate, true)
  view.setUint32(28, 2 * sampleRate, true) // bytes a second
  view.setUint16(32, 2, true) // bytes a frame
  view.setUint16(34, 16, true) // bits a sample
  writeAscii(36, 'data')
  view.setUint32(40, 2 * samples.length, true)
  for (const [index, sample] of samples.entries())
    view.setInt16(HEADER_BYTES + 2 * index, floatToPcm16(sample), true)
  return wav
}

function floatToPcm16(sample: number): number {
  return Math.round(sample < 0 ? Math.max(sample, -1) * 32768 : Math.min(sample, 1) * 32767)
}

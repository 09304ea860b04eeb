/**
 * The short sounds at the end of a turn, made of sine tones. The audio context exists only around a sound: one that
 * runs keeps the sound card awake.
 */
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'

export const COMPLETION_SOUNDS = ['chime', 'confirm', 'ascend'] as const

/** Times are in seconds. */
type Note = [hertz: number, start: number, duration: number, peakGain: number, attack?: number]

const NOTES: Record<(typeof COMPLETION_SOUNDS)[number], Note[]> = {
  chime: [
    [880, 0, 0.18, 0.22],
    [1318.5, 0.09, 0.3, 0.18],
  ],
  confirm: [
    [659.25, 0, 0.32, 0.2, 0.01],
    [987.77, 0.03, 0.26, 0.12, 0.01],
  ],
  ascend: [
    [523.25, 0, 0.16, 0.2],
    [659.25, 0.09, 0.16, 0.2],
    [783.99, 0.18, 0.24, 0.2],
  ],
}

/** An exponential ramp cannot reach 0. */
const SILENCE = 0.0001
const STARTS_WITHIN_MS = 250
const CLOSE_AFTER_MS = 1200

let shared: AudioContext | undefined
let closeTimer: ReturnType<typeof setTimeout> | undefined

/** Never fails. A context whose clock stands still, as after a change of the output device, gets one successor. */
export async function playCompletionSound(sound: string): Promise<void> {
  try {
    const context = playChime(sound)
    const startedAt = context.currentTime
    await new Promise((resolve) => setTimeout(resolve, STARTS_WITHIN_MS))
    if (context.state === 'closed' || context.currentTime > startedAt) return
    close(context)
    playChime(sound)
  } catch (error) {
    ignoreFailure(error)
  }
}

function playChime(sound: string): AudioContext {
  shared ??= new AudioContext()
  const context = shared
  clearTimeout(closeTimer)
  closeTimer = setTimeout(() => close(context), CLOSE_AFTER_MS)
  if (context.state === 'suspended') context.resume().catch(ignoreFailure)
  const begin = context.currentTime + 0.01
  for (const note of NOTES[COMPLETION_SOUNDS.find((id) => id === sound) ?? 'ascend'])
    playTone(context, begin, note)
  return context
}

function playTone(
  context: AudioContext,
  begin: number,
  [frequency, start, duration, peak, attack = 0.006]: Note,
): void {
  const time = begin + start
  const oscillator = new OscillatorNode(context, { frequency })
  const envelope = new GainNode(context)
  envelope.gain
    .setValueAtTime(SILENCE, time)
    .exponentialRampToValueAtTime(peak, time + attack)
    .exponentialRampToValueAtTime(SILENCE, time + duration)
  oscillator.connect(envelope).connect(context.destination)
  oscillator.start(time)
  oscillator.stop(time + duration + 0.03)
}

function close(context: AudioContext): void {
  if (shared === context) shared = undefined
  context.close().catch(ignoreFailure)
}

import type { ModelContext } from './PartModel.ts'

export const SAMPLE_US = 50_000

/** How strongly a pin has been high and low, on the average: 1 when it was held there all the time. */
export interface Duty {
  high: number
  low: number
}

/**
 * Answers a function to be called now and every `SAMPLE_US`, which tells the pin's duty over the last `windowUs`. It
 * keeps running totals and no edges, so a pin that toggles without pause costs no memory.
 */
export function dutyMeter(
  { pin, scheduler }: Pick<ModelContext, 'pin' | 'scheduler'>,
  boardPin: string,
  windowUs: number,
): () => Duty {
  const total = { high: 0, low: 0, untilUs: scheduler.nowUs }
  let strength = pin.strength(boardPin)
  function addUp() {
    const spanUs = scheduler.nowUs - total.untilUs
    if (strength > 0) total.high += strength * spanUs
    else total.low -= strength * spanUs
    total.untilUs += spanUs
    strength = pin.strength(boardPin)
  }
  function totalNow() {
    addUp()
    return { ...total }
  }
  pin.onStrength(boardPin, addUp)

  // The totals at which the windows of the coming samples begin.
  const samplesAhead = Math.ceil(windowUs / SAMPLE_US)
  const starts = Array.from({ length: samplesAhead }, totalNow)
  return () => {
    const [start, end] = [starts.shift()!, totalNow()]
    scheduler.afterUs(samplesAhead * SAMPLE_US - windowUs, () => starts.push(totalNow()))
    const spanUs = end.untilUs - start.untilUs
    if (spanUs === 0) return { high: Math.max(0, strength), low: Math.max(0, -strength) }
    return { high: (end.high - start.high) / spanUs, low: (end.low - start.low) / spanUs }
  }
}

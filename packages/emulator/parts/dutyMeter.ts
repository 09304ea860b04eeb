import type { ModelContext } from './PartModel.ts'

export const SAMPLE_US = 50_000
/** Between two pins some current passes while a sketch goes on from one row of lamps to the next. Nobody sees that. */
const PASSING_SHARE = 0.01

/** The pins between which current flows while one is held high and the other low. One that is missing is a rail. */
export interface PinPair {
  high?: string
  low?: string
}

/**
 * Answers a function to be called now and every `SAMPLE_US`, which tells how strongly current has flowed over the last
 * `windowUs`, on the average: 1 when both pins were held all the time. It keeps a running total and no edges, so a pin
 * that toggles without pause costs no memory.
 */
export function dutyMeter(
  { pin, scheduler }: Pick<ModelContext, 'pin' | 'scheduler'>,
  { high, low }: PinPair,
  windowUs: number,
): () => number {
  const strengthNow = () =>
    (high ? Math.max(0, pin.strength(high)) : 1) * (low ? Math.max(0, -pin.strength(low)) : 1)
  const total = { flowed: 0, untilUs: scheduler.nowUs }
  let strength = strengthNow()
  function addUp() {
    const { nowUs } = scheduler
    total.flowed += strength * (nowUs - total.untilUs)
    total.untilUs = nowUs
    strength = strengthNow()
  }
  function totalNow() {
    addUp()
    return { ...total }
  }
  for (const boardPin of new Set([high, low])) if (boardPin) pin.onStrength(boardPin, addUp)

  // The totals at which the windows of the coming samples begin.
  const samplesAhead = Math.ceil(windowUs / SAMPLE_US)
  const starts = Array.from({ length: samplesAhead }, totalNow)
  return () => {
    const [start, end] = [starts.shift()!, totalNow()]
    scheduler.afterUs(samplesAhead * SAMPLE_US - windowUs, () => starts.push(totalNow()))
    const spanUs = end.untilUs - start.untilUs
    const share = spanUs === 0 ? strength : (end.flowed - start.flowed) / spanUs
    return high && low && share < PASSING_SHARE ? 0 : share
  }
}

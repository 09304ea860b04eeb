import type { ModelContext } from './PartModel.ts'

export const SAMPLE_US = 50_000

/**
 * Answers a function to be called now and every `SAMPLE_US`: it tells for which share of the last `windowUs` the pin
 * was high. It keeps a running total and no edges, so a pin that toggles without pause costs no memory.
 */
export function dutyMeter(
  { pin, scheduler }: ModelContext,
  boardPin: string,
  windowUs: number,
): () => number {
  const total = { highUs: 0, untilUs: scheduler.nowUs }
  function addUp(wasHigh: boolean) {
    const { nowUs } = scheduler
    if (wasHigh) total.highUs += nowUs - total.untilUs
    total.untilUs = nowUs
  }
  function totalNow() {
    addUp(pin.level(boardPin))
    return { ...total }
  }
  pin.onEdge(boardPin, (isHigh) => addUp(!isHigh))

  // The totals at which the windows of the coming samples begin.
  const samplesAhead = Math.ceil(windowUs / SAMPLE_US)
  const starts = Array.from({ length: samplesAhead }, totalNow)
  return () => {
    const [start, end] = [starts.shift()!, totalNow()]
    scheduler.afterUs(samplesAhead * SAMPLE_US - windowUs, () => starts.push(totalNow()))
    const spanUs = end.untilUs - start.untilUs
    return spanUs > 0 ? (end.highUs - start.highUs) / spanUs : Number(pin.level(boardPin))
  }
}

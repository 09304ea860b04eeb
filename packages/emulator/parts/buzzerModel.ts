import { SAMPLE_US } from './dutyMeter.ts'
import type { PartModel } from './PartModel.ts'

const [LOWEST_HZ, HIGHEST_HZ] = [20, 20_000]
const SILENT_AFTER_US = 200_000

/** Sounds while the firmware swings its pin at a pitch that can be heard. */
export const buzzerModel: PartModel = ({ part, pin, scheduler, publish }) => {
  const legs = [part.pins['2']!, part.pins['1']!]
  const boardPin = legs.find((leg) => leg.boardPin)?.boardPin
  if (!boardPin || !legs.every(({ isWired }) => isWired)) return
  let roseAtUs = -Infinity
  let shown = { signal: false, freq: 0 }

  function hear(hertz: number) {
    const [signal, freq] = [hertz >= LOWEST_HZ && hertz <= HIGHEST_HZ, Math.round(hertz)]
    if (signal === shown.signal && (!signal || freq === shown.freq)) return
    shown = { signal, freq }
    publish({ kind: 'buzzer', ...shown })
  }

  pin.onEdge(boardPin, (isHigh, byChip) => {
    if (!isHigh || !byChip) return
    const periodUs = scheduler.nowUs - roseAtUs
    roseAtUs = scheduler.nowUs
    hear(periodUs > 0 ? 1e6 / periodUs : 0)
  })
  scheduler.everyUs(SAMPLE_US, () => scheduler.nowUs - roseAtUs > SILENT_AFTER_US && hear(0))
}

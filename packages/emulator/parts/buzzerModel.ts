import { SAMPLE_US } from './dutyMeter.ts'
import type { PartModel } from './PartModel.ts'

const [LOWEST_HZ, HIGHEST_HZ] = [20, 20_000]
const SILENT_AFTER_US = 200_000

/** Sounds while its pin swings at a pitch that can be heard. */
export const buzzerModel: PartModel = ({ part, pin, scheduler, publish }) => {
  const boardPin = part.pins['2']!.boardPin ?? part.pins['1']!.boardPin
  if (!boardPin) return
  let roseAtUs = -Infinity
  let shown = { signal: false, freq: 0 }

  function hear(hertz: number) {
    const [signal, freq] = [hertz >= LOWEST_HZ && hertz <= HIGHEST_HZ, Math.round(hertz)]
    if (signal === shown.signal && (!signal || freq === shown.freq)) return
    shown = { signal, freq }
    publish({ kind: 'buzzer', ...shown })
  }

  pin.onEdge(boardPin, (isHigh) => {
    if (!isHigh) return
    const periodUs = scheduler.nowUs - roseAtUs
    roseAtUs = scheduler.nowUs
    hear(periodUs > 0 ? 1e6 / periodUs : 0)
  })
  scheduler.everyUs(SAMPLE_US, () => scheduler.nowUs - roseAtUs > SILENT_AFTER_US && hear(0))
}

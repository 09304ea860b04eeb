/** LEDs as the eye sees them: as bright as the share of the last moment in which they were on. */
import { dutyMeter, SAMPLE_US } from './dutyMeter.ts'
import { isCommonCathode, levelAt, numberAttr, type PartModel } from './PartModel.ts'

const FRAMES_AVERAGED = 8
const RGB_WINDOW_US = 100_000
const FAINTEST = 0.002
const VISIBLE_CHANGE = 0.01

export const ledModel: PartModel = (context) => {
  const { part, scheduler, publish } = context
  const windowUs = (FRAMES_AVERAGED * 1e6) / numberAttr(part, 'fps')
  const gamma = numberAttr(part, 'gamma')
  const [anode, cathode] = [part.pins.A!, part.pins.C!]
  const anodeHigh = anode.boardPin ? dutyMeter(context, anode.boardPin, windowUs) : () => Number(anode.power)
  const cathodeHigh = cathode.boardPin
    ? dutyMeter(context, cathode.boardPin, windowUs)
    : () => Number(!cathode.ground)

  let shown: { value: boolean; brightness: number } | undefined
  scheduler.everyUs(SAMPLE_US, () => {
    const brightness = (anodeHigh() * (1 - cathodeHigh())) ** (1 / gamma)
    const value = brightness > FAINTEST
    if (shown?.value === value && Math.abs(brightness - shown.brightness) <= VISIBLE_CHANGE) return
    shown = { value, brightness }
    publish({ kind: 'led', ...shown })
  })
}

export const rgbLedModel: PartModel = (context) => {
  const { part, scheduler, publish } = context
  const meters = ['R', 'G', 'B'].map((name) => {
    const { boardPin } = part.pins[name]!
    return boardPin ? dutyMeter(context, boardPin, RGB_WINDOW_US) : undefined
  })

  let shown: number[] | undefined
  scheduler.everyUs(SAMPLE_US, () => {
    const isLitWhenLow = levelAt(context, 'COM') ?? !isCommonCathode(part)
    const channels = meters.map((duty) => (!duty ? 0 : isLitWhenLow ? 1 - duty() : duty()))
    if (shown?.every((before, index) => Math.abs(channels[index]! - before) <= VISIBLE_CHANGE)) return
    shown = channels
    const [r = 0, g = 0, b = 0] = channels
    publish({ kind: 'rgb', r, g, b })
  })
}

/** LEDs as the eye sees them: as bright as the share of the last moment in which they were on. */
import type { PartPin } from '@larkspan/core/circuit/circuitSpec.ts'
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
  const dutyOf = ({ boardPin, power, ground }: PartPin) =>
    boardPin ? dutyMeter(context, boardPin, windowUs) : () => ({ high: Number(power), low: Number(ground) })
  const [anodeDuty, cathodeDuty] = [dutyOf(part.pins.A!), dutyOf(part.pins.C!)]

  let shown: { value: boolean; brightness: number } | undefined
  scheduler.everyUs(SAMPLE_US, () => {
    const brightness = (anodeDuty().high * cathodeDuty().low) ** (1 / gamma)
    const value = brightness > FAINTEST
    if (shown?.value === value && Math.abs(brightness - shown.brightness) <= VISIBLE_CHANGE) return
    shown = { value, brightness }
    publish({ kind: 'led', ...shown })
  })
}

export const rgbLedModel: PartModel = (context) => {
  const { part, scheduler, publish } = context
  const common = part.pins.COM!
  // A wire to what the simulation does not know, as to a breadboard's rail, leads where the attribute says.
  const presumed = common.isWired && !common.boardPin ? !isCommonCathode(part) : undefined
  const meters = ['R', 'G', 'B'].map((name) => {
    const { boardPin } = part.pins[name]!
    return boardPin ? dutyMeter(context, boardPin, RGB_WINDOW_US) : undefined
  })

  let shown: number[] | undefined
  scheduler.everyUs(SAMPLE_US, () => {
    const isCommonHigh = levelAt(context, 'COM') ?? presumed
    const channels = meters.map((meter) => {
      const duty = meter?.()
      return !duty || isCommonHigh === undefined ? 0 : isCommonHigh ? duty.low : duty.high
    })
    if (shown?.every((before, index) => Math.abs(channels[index]! - before) <= VISIBLE_CHANGE)) return
    shown = channels
    const [r = 0, g = 0, b = 0] = channels
    publish({ kind: 'rgb', r, g, b })
  })
}

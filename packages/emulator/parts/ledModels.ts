/** LEDs as the eye sees them: as bright as the share of the last moment in which they were on. */
import { SUPPLY_VOLTS } from '@larkspan/core/circuit/boardPins.ts'
import { type CurrentPath, ledVolts, lightBehind } from '@larkspan/core/circuit/currentPaths.ts'
import { dutyMeter, type PinPair, SAMPLE_US } from './dutyMeter.ts'
import { isCommonCathode, levelAt, type ModelContext, numberAttr, type PartModel } from './PartModel.ts'

const FRAMES_AVERAGED = 8
const RGB_WINDOW_US = 100_000
/** What is dark for less looks lit. */
const FLICKER_US = 20_000
const FAINTEST = 0.002
const VISIBLE_CHANGE = 0.01

export const ledModel: PartModel = (context) => {
  const { part, isPressed, scheduler, publish } = context
  const windowUs = (FRAMES_AVERAGED * 1e6) / numberAttr(part, 'fps')
  const gamma = numberAttr(part, 'gamma')
  const { A, C } = part.paths!
  const pinsOf = (paths: CurrentPath[]) => [...new Set(paths.map(({ end }) => end.boardPin))]
  const meters = pinsOf(A).flatMap((high) =>
    pinsOf(C).map((low) => ({ high, low, readDuty: dutyMeter(context, { high, low }, windowUs) })),
  )

  function brightness(): number {
    const duties = meters.map(({ readDuty, ...pair }) => ({ ...pair, duty: readDuty() }))
    const [anode, cathode] = [A, C].map((paths) => paths.find(({ buttons }) => buttons.every(isPressed)))
    if (!anode || !cathode || cathode.end.volts) return 0
    if (anode.drop + ledVolts(part.attrs) + cathode.drop > (anode.end.volts ?? SUPPLY_VOLTS)) return 0
    const { duty } = duties.find(
      ({ high, low }) => high === anode.end.boardPin && low === cathode.end.boardPin,
    )!
    return (duty * lightBehind(anode.ohms + cathode.ohms)) ** (1 / gamma)
  }

  let shown: { value: boolean; brightness: number } | undefined
  scheduler.everyUs(SAMPLE_US, () => {
    const now = brightness()
    const value = now > FAINTEST
    if (shown?.value === value && Math.abs(now - shown.brightness) <= VISIBLE_CHANGE) return
    shown = { value, brightness: now }
    publish({ kind: 'led', ...shown })
  })
}

/** The board's own lights. Its drawing can only show whether they are lit. */
export function boardModel(board: Pick<ModelContext, 'pin' | 'scheduler' | 'publish'>): void {
  const { scheduler, publish } = board
  const readDuty = dutyMeter(board, { high: '13' }, FLICKER_US)
  let shown: boolean | undefined
  function show() {
    const led13 = readDuty() > FAINTEST
    if (led13 !== shown) publish({ kind: 'board', ledPower: true, led13 })
    shown = led13
  }
  // Not before the power comes on.
  scheduler.afterUs(0, () => scheduler.everyUs(SAMPLE_US, show))
}

export const rgbLedModel: PartModel = (context) => {
  const { part, scheduler, publish } = context
  const { boardPin: common, isWired } = part.pins.COM!
  const meter = (pair: PinPair) => dutyMeter(context, pair, RGB_WINDOW_US)
  const channels = ['R', 'G', 'B'].map((name) => {
    const { boardPin } = part.pins[name]!
    return boardPin && [meter({ high: common, low: boardPin }), meter({ high: boardPin, low: common })]
  })
  const commonMeters = [meter({ high: common }), meter({ low: common })]
  const wasHeld = [false, false]

  /** It is of the kind for which it is wired. Only where the sketch switches its common pin does the attribute tell. */
  function isCommonAnode(): boolean | undefined {
    for (const [index, readDuty] of commonMeters.entries()) wasHeld[index] ||= readDuty() > FAINTEST
    if (common) return wasHeld[0] && !(wasHeld[1] && isCommonCathode(part))
    // A wire to what the simulation does not know, as to a breadboard's rail, leads where the attribute says.
    return levelAt(context, 'COM') ?? (isWired ? !isCommonCathode(part) : undefined)
  }

  let shown: number[] | undefined
  scheduler.everyUs(SAMPLE_US, () => {
    const isAnode = isCommonAnode()
    const levels = channels.map((meters) => {
      const [asAnode, asCathode] = meters ? meters.map((readDuty) => readDuty()) : [0, 0]
      return isAnode === undefined ? 0 : isAnode ? asAnode! : asCathode!
    })
    if (shown?.every((before, index) => Math.abs(levels[index]! - before) <= VISIBLE_CHANGE)) return
    shown = levels
    const [r = 0, g = 0, b = 0] = levels
    publish({ kind: 'rgb', r, g, b })
  })
}

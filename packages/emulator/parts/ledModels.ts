/** LEDs as the eye sees them: as bright as the share of the last moment in which they were on. */
import { SUPPLY_VOLTS } from '@larkspan/core/circuit/boardPins.ts'
import { type CurrentPath, ledVolts, lightBehind } from '@larkspan/core/circuit/currentPaths.ts'
import { type Duty, dutyMeter, SAMPLE_US } from './dutyMeter.ts'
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
  const boardPins = new Set([...A, ...C].flatMap(({ end }) => end.boardPin ?? []))
  const meters = [...boardPins].map((pin) => [pin, dutyMeter(context, pin, windowUs)] as const)

  /** How strongly the leg is held high and low; nothing while no way to the board is closed. */
  function holdOn(paths: CurrentPath[], duties: Map<string, Duty>) {
    const path = paths.find(({ buttons }) => buttons.every(isPressed))
    if (!path) return undefined
    const { volts = SUPPLY_VOLTS, boardPin } = path.end
    const duty = boardPin ? duties.get(boardPin)! : { high: Number(volts > 0), low: Number(volts === 0) }
    return { ...duty, volts, boardPin, drop: path.drop, ohms: path.ohms }
  }

  function brightness(): number {
    const duties = new Map(meters.map(([pin, readDuty]) => [pin, readDuty()]))
    const [anode, cathode] = [holdOn(A, duties), holdOn(C, duties)]
    if (!anode || !cathode || (anode.boardPin && anode.boardPin === cathode.boardPin)) return 0
    if (anode.drop + ledVolts(part.attrs) + cathode.drop > anode.volts) return 0
    return (anode.high * cathode.low * lightBehind(anode.ohms + cathode.ohms)) ** (1 / gamma)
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
  const readDuty = dutyMeter(board, '13', FLICKER_US)
  let shown: boolean | undefined
  function show() {
    const led13 = readDuty().high > FAINTEST
    if (led13 !== shown) publish({ kind: 'board', ledPower: true, led13 })
    shown = led13
  }
  // Not before the power comes on.
  scheduler.afterUs(0, () => scheduler.everyUs(SAMPLE_US, show))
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

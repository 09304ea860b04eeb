/** The parts that give a voltage. */
import { SUPPLY_VOLTS } from '@larkspan/core/circuit/boardPins.ts'
import {
  ADC_FULL_SCALE,
  inRangeOf,
  levelAt,
  type ModelContext,
  numberAttr,
  type OnInput,
  type PartModel,
} from './PartModel.ts'

/** What the end of a part's divider is held at; nothing when it hangs in the air. */
function readingAt(context: ModelContext, end: 'VCC' | 'GND'): number | undefined {
  const { railLevel, ground, power, boardPin, isWired, volts = SUPPLY_VOLTS } = context.part.pins[end]!
  if (!isWired) return undefined
  const isKnown = ground || power || boardPin
  const isHigh = railLevel ?? (isKnown ? levelAt(context, end) : end === 'VCC')
  return isHigh === undefined ? undefined : isHigh ? (volts / SUPPLY_VOLTS) * ADC_FULL_SCALE : 0
}

/** What the tap between them gives. The ends can be swapped, and an open one leaves the tap to the other. */
function tapOf(context: ModelContext, value: number): number {
  const [top, bottom] = [readingAt(context, 'VCC'), readingAt(context, 'GND')]
  if (top === undefined || bottom === undefined) return top ?? bottom ?? 0
  return Math.round(bottom + (top - bottom) * (value / ADC_FULL_SCALE))
}

/** A signal pin may feed the part, and the sketch may switch it. */
function onSupplyChange({ part, pin }: ModelContext, settle: () => void): void {
  for (const end of ['VCC', 'GND']) {
    const { boardPin } = part.pins[end]!
    if (boardPin) pin.onStrength(boardPin, settle)
  }
}

/** The light module's fixed resistor, which divides the supply with its photoresistor. */
const DIVIDER_KOHM = 10

export const potentiometerModel: PartModel = (context) => {
  const { part, setAnalog, publish } = context
  const { boardPin } = part.pins.SIG!
  let value: number
  const settle = () => boardPin && setAnalog(boardPin, tapOf(context, value))
  const turn: OnInput = (input) => {
    if (input.value === undefined) return
    value = Math.round(inRangeOf(part, 'value', input.value))
    settle()
    publish({ kind: 'pot', value })
  }
  turn({ value: numberAttr(part, 'value') })
  onSupplyChange(context, settle)
  return turn
}

export const photoresistorModel: PartModel = (context) => {
  const { part, pin, setAnalog, publish } = context
  const [analogPin, digitalPin] = [part.pins.AO!.boardPin, part.pins.DO!.boardPin]
  let lux: number
  function settle() {
    const kiloOhms = numberAttr(part, 'rl10') * (10 / lux) ** numberAttr(part, 'gamma')
    const analog = tapOf(context, ADC_FULL_SCALE / (1 + DIVIDER_KOHM / kiloOhms))
    const digital = analog > (numberAttr(part, 'threshold') / SUPPLY_VOLTS) * ADC_FULL_SCALE
    if (analogPin) setAnalog(analogPin, analog)
    if (digitalPin) pin.drive(digitalPin, digital, part.id)
    publish({ kind: 'ldr', lux, analog, digital })
  }
  const light: OnInput = (input) => {
    if (input.lux === undefined) return
    lux = inRangeOf(part, 'lux', input.lux)
    settle()
  }
  light({ lux: numberAttr(part, 'lux') })
  onSupplyChange(context, settle)
  return light
}

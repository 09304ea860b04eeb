/** The parts that give a voltage. */
import { SUPPLY_VOLTS } from '@larkspan/core/circuit/boardPins.ts'
import type { CircuitPart, PartPin } from '@larkspan/core/circuit/CircuitPart.ts'
import { ADC_FULL_SCALE, inRangeOf, numberAttr, type OnInput, type PartModel } from './PartModel.ts'

/**
 * What the tap between a part's supply pins gives. The ends can be swapped, and one to which nothing is wired leaves the
 * tap to the other.
 */
function tapOf({ pins }: CircuitPart, value: number): number {
  const [top, bottom] = [pins.VCC!, pins.GND!]
  const readingOf = ({ volts = SUPPLY_VOLTS }: PartPin) => (volts / SUPPLY_VOLTS) * ADC_FULL_SCALE
  const atTop = top.ground ? 0 : readingOf(top)
  const atBottom = bottom.power ? readingOf(bottom) : 0
  if (!top.isWired) return atBottom
  if (!bottom.isWired) return atTop
  return Math.round(atBottom + (atTop - atBottom) * (value / ADC_FULL_SCALE))
}

/** The light module's fixed resistor, which divides the supply with its photoresistor. */
const DIVIDER_KOHM = 10

export const potentiometerModel: PartModel = ({ part, setAnalog, publish }) => {
  const { boardPin } = part.pins.SIG!
  const turn: OnInput = (input) => {
    if (input.value === undefined) return
    const value = Math.round(inRangeOf(part, 'value', input.value))
    if (boardPin) setAnalog(boardPin, tapOf(part, value))
    publish({ kind: 'pot', value })
  }
  turn({ value: numberAttr(part, 'value') })
  return turn
}

export const photoresistorModel: PartModel = ({ part, pin, setAnalog, publish }) => {
  const [analogPin, digitalPin] = [part.pins.AO!.boardPin, part.pins.DO!.boardPin]
  const light: OnInput = (input) => {
    if (input.lux === undefined) return
    const lux = inRangeOf(part, 'lux', input.lux)
    const kiloOhms = numberAttr(part, 'rl10') * (10 / lux) ** numberAttr(part, 'gamma')
    const analog = tapOf(part, ADC_FULL_SCALE / (1 + DIVIDER_KOHM / kiloOhms))
    const digital = analog > (numberAttr(part, 'threshold') / SUPPLY_VOLTS) * ADC_FULL_SCALE
    if (analogPin) setAnalog(analogPin, analog)
    if (digitalPin) pin.drive(digitalPin, digital, part.id)
    publish({ kind: 'ldr', lux, analog, digital })
  }
  light({ lux: numberAttr(part, 'lux') })
  return light
}

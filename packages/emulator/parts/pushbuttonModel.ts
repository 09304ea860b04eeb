/** A button, and the resistor that holds its pin high while it is up. */
import { ohmsOf } from '@larkspan/core/circuit/partAttributes.ts'
import type { PartModel } from './PartModel.ts'

const BOUNCES_AT_US = [80, 160, 240, 320, 400]
const SETTLED_AT_US = 520
/** At the least: with as much to ground, the pin still reads low. */
const CHIP_PULL_UP_OHMS = 20_000
/** Some mains hum, which no loop with a round delay falls into step with. */
const HUM_US = 7_300

export const pushbuttonModel: PartModel = ({ part, pin, scheduler, publish }) => {
  const sides = [part.pins['1.l']!, part.pins['2.l']!]
  const [driven, other] = sides[0]!.boardPin ? sides : sides.toReversed()
  const { boardPin } = driven!
  const pressedLevel = other!.railLevel ?? other!.power
  const bounces = !['', '0', 'false', 'off', 'no'].includes(part.attrs.bounce!.trim().toLowerCase())
  // The two pins of a side are one: with the rail at the wrong one, the button is always pressed.
  if (boardPin && driven!.railLevel !== undefined) pin.drive(boardPin, driven!.railLevel, `${part.id} side`)
  else if (boardPin && driven!.isPassive && !driven!.power && !driven!.ground) hum(boardPin)
  let isDown = false
  let latest = 0

  /** An input that nothing pulls picks up whatever is in the air. The chip's own pull-up is stronger than that. */
  function hum(openPin: string) {
    pin.leaveOpen(openPin, part.id)
    let isHigh = false
    scheduler.everyUs(HUM_US, () => {
      isHigh = !isHigh
      if (isHigh) pin.drive(openPin, true, `${part.id} hum`)
      else pin.release(openPin, `${part.id} hum`)
    })
  }

  return ({ pressed }) => {
    if (pressed === undefined || pressed === isDown) return
    isDown = pressed
    publish({ kind: 'button', pressed })
    if (!boardPin || !other!.isWired) return
    // An open contact leaves the pin to whatever else holds it.
    const set = (isClosed: boolean) =>
      isClosed ? pin.drive(boardPin, pressedLevel, part.id) : pin.release(boardPin, part.id)
    if (!bounces) return set(pressed)

    const mine = ++latest
    const unlessOvertaken = (delayUs: number, step: () => void) =>
      scheduler.afterUs(delayUs, () => mine === latest && step())
    for (const [index, atUs] of BOUNCES_AT_US.entries())
      unlessOvertaken(atUs, () => set(index % 2 === 0 ? pressed : !pressed))
    unlessOvertaken(SETTLED_AT_US, () => set(pressed))
  }
}

/**
 * A resistor between a board pin and a rail. One to the supply yields to whatever pulls the pin low; one to ground wins
 * over the chip's pull-up alone.
 */
export const pullModel: PartModel = ({ part, pin }) => {
  const legs = Object.values(part.pins)
  const boardPin = legs.find((leg) => leg.boardPin)?.boardPin
  const rail = legs.find((leg) => !leg.boardPin && (leg.power || leg.ground))
  if (!boardPin || !rail) return
  if (rail.power) pin.drive(boardPin, true, part.id)
  else if (ohmsOf(part.attrs.value!) <= CHIP_PULL_UP_OHMS) pin.pullDown(boardPin)
}

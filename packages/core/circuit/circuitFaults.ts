/**
 * What a real board would not survive or not do, and what the simulator cannot follow: a run of such a circuit proves
 * nothing.
 */
import type { Language, TextValues } from '../i18n/lookup.ts'
import { type circuitTexts, tCircuit } from '../i18n/texts/circuitTexts.ts'
import { isBoardType, isGroundPinName, isSimulatedBoard, SUPPLY_VOLTS } from './boardPins.ts'
import type { AnalogPin, CircuitPart, CircuitSpec } from './CircuitPart.ts'
import { type CurrentPath, ledVolts, pathsOf } from './currentPaths.ts'
import { partIdOf, pinNameOf } from './diagram.ts'
import { type Netlist, peersOf } from './netlist.ts'
import { findCatalogEntry } from './partCatalog.ts'

/** What is joined with ground by a wire burns; AREF does not, since nothing feeds it. */
const FEEDING_PIN = /^(5V|3V3|3\.3V|VIN|IOREF)/i

/** A part needs one of each, at that level. */
const SUPPLIES = [
  { names: ['GND'], level: false },
  { names: ['VCC', 'V+', 'VIN', '3V3'], level: true },
]

export const I2C_LINES = [
  { line: 'SDA', otherName: 'DATA', fixed: 'A4' },
  { line: 'SCL', otherName: 'CLK', fixed: 'A5' },
]

/** What LEDs bear beyond the voltage that they need. */
const SPARE_VOLTS = 0.5

type Fault = [text: keyof typeof circuitTexts, values: TextValues]

/** The most dangerous first. */
export function circuitFaults(
  netlist: Netlist,
  { parts, analogPins }: Pick<CircuitSpec, 'parts' | 'analogPins'>,
  language?: Language,
): string[] {
  const faults = shortCircuits(netlist)
  // Another board has other pins, of which nothing is known here.
  if ([...netlist.parts.values()].every(({ type }) => !isBoardType(type) || isSimulatedBoard(type)))
    faults.push(
      ...parts.flatMap(buttonFaults),
      ...parts.flatMap(supplyFaults),
      ...parts.flatMap(ledFaults),
      ...parts.flatMap((part) => lostPins(netlist, part)),
      ...analogPins.flatMap(dividerFaults),
      ...i2cFaults(parts),
    )
  return faults.map(([text, values]) => tCircuit(text, language, values))
}

function shortCircuits({ nets, parts }: Netlist): Fault[] {
  return nets.flatMap(({ pins }): Fault[] => {
    const onBoard = pins.filter((pin) => isBoardType(parts.get(partIdOf(pin))?.type ?? ''))
    const ground = onBoard.find((pin) => isGroundPinName(pinNameOf(pin)))
    const supply = onBoard.find((pin) => FEEDING_PIN.test(pinNameOf(pin)))
    return ground && supply ? [['wiring.shortCircuit', { ground, supply }]] : []
  })
}

function buttonFaults({ id, type, pins }: CircuitPart): Fault[] {
  if (type !== 'wokwi-pushbutton') return []
  const [one, other] = [pins['1.l']!, pins['2.l']!]
  // Its two legs of one side are always joined, and a button that is turned has both wires there.
  if (one.isWired !== other.isWired) return [['wiring.buttonOpen', { id }]]
  const levels = [one.railLevel, other.railLevel]
  if (levels.includes(true) && levels.includes(false)) return [['wiring.shortWhenPressed', { id }]]
  // As in a keypad: which level the one pin gives the other is known only to the sketch.
  const joinsPins = levels.every((level) => level === undefined) && one.boardPin && other.boardPin
  return joinsPins && one.boardPin !== other.boardPin ? [['wiring.notFollowed', { id }]] : []
}

/** Most such parts are simulated as if they had power, which a real one would lack. */
function supplyFaults({ id, type, pins }: CircuitPart): Fault[] {
  // Without a signal it may be a circuit of its own, such as a knob that dims a lamp.
  if (!Object.values(pins).some(({ boardPin }) => boardPin)) return []
  const missing = SUPPLIES.flatMap(({ names }) =>
    names.some((name) => pins[name]?.isWired) ? [] : (names.find((name) => name in pins) ?? []),
  )
  const swapped = SUPPLIES.flatMap(({ names, level }) =>
    names.filter((name) => pins[name]?.railLevel === !level),
  )
  const faults = [
    ['wiring.noSupply', missing],
    ['wiring.wrongPole', type === 'wokwi-potentiometer' ? [] : swapped], // either end of a knob may be the high one
  ] as const
  return faults.flatMap(([fault, names]): Fault[] =>
    names.length > 0 ? [[fault, { id, pins: names.join(', ') }]] : [],
  )
}

function ledFaults({ id, attrs, pins, paths }: CircuitPart): Fault[] {
  if (!paths) return []
  const open = ['A', 'C'].filter((leg) => !pins[leg]!.isWired)
  if (open.length > 0) return open.length === 1 ? [['wiring.noSupply', { id, pins: open[0]! }]] : []
  const [from, to] = [paths.A, paths.C]
  if (from.length === 0 || to.length === 0) return [['wiring.notFollowed', { id }]]
  const highest = Math.max(...from.map(({ end }) => end.volts ?? SUPPLY_VOLTS))
  const lowest = Math.min(...to.map(({ end }) => end.volts ?? 0))
  if (highest <= lowest) return [['wiring.ledReversed', { id }]]
  const least = (ways: CurrentPath[]) => Math.min(...ways.map(({ drop }) => drop))
  const volts = least(from) + ledVolts(attrs) + least(to)
  if (volts > highest - lowest) return [['wiring.tooManyLeds', { id, volts: volts.toFixed(1) }]]
  // A pin gives little enough current for most LEDs to live.
  const isOnRails = [from[0]!, to[0]!].every(({ end, ohms }) => end.volts !== undefined && ohms < 1)
  return isOnRails && highest - lowest > volts + SPARE_VOLTS ? [['wiring.noResistor', { id }]] : []
}

/** These have a word of their own, or stand in the way of an LED, which has it. */
const NEVER_LOST = ['wokwi-led', 'wokwi-pushbutton', 'wokwi-resistor', 'wokwi-potentiometer']

/** A signal that neither reaches the board nor gets lost in an unknown part, which is named anyway. */
function lostPins(netlist: Netlist, { id, type, pins }: CircuitPart): Fault[] {
  if (NEVER_LOST.includes(type)) return []
  const isLost = Object.entries(pins).some(([name, { isWired, boardPin, power, ground }]) => {
    const types = peersOf(netlist, `${id}:${name}`).map((pin) => netlist.parts.get(partIdOf(pin))?.type ?? '')
    const isKnown = types.every((other) => findCatalogEntry(other) && !isBoardType(other))
    return isWired && !boardPin && !power && !ground && isKnown
  })
  return isLost ? [['wiring.notFollowed', { id }]] : []
}

/** Through a resistor from another signal pin comes what only the sketch knows. */
function dividerFaults({ boardPin: id, junction }: AnalogPin): Fault[] {
  const isFollowed =
    junction && pathsOf(junction).every(({ end, buttons }) => !end.boardPin || buttons.length > 0)
  return isFollowed ? [] : [['wiring.notFollowed', { id }]]
}

export const boardPinOf = ({ pins }: CircuitPart, { line, otherName }: (typeof I2C_LINES)[number]) =>
  (pins[line] ?? pins[otherName])?.boardPin

function i2cFaults(parts: CircuitPart[]): Fault[] {
  const i2cParts = parts.filter(({ i2cReady }) => i2cReady !== undefined)
  const ofParts = i2cParts.flatMap(({ id, attrs, i2cReady }): Fault[] => {
    if (attrs.pins?.toLowerCase() === 'full') return [['wiring.parallelLcd', { id }]]
    return i2cReady ? [] : [['wiring.i2cNotWired', { id }]]
  })
  const ofLines = I2C_LINES.flatMap((line): Fault[] => {
    const pin = i2cParts.map((part) => boardPinOf(part, line)).find(Boolean)
    return pin && pin !== line.fixed ? [['wiring.i2cWrongPin', { ...line, pin }]] : []
  })
  return [...ofParts, ...ofLines]
}

/** Reads from a diagram what the simulation needs: each known part with what its pins reach on the board. */
import type { Language } from '../i18n/lookup.ts'
import { tCircuit } from '../i18n/texts/circuitTexts.ts'
import {
  findBoardPin,
  isBoardType,
  isGroundPinName,
  isReferencePinName,
  isResetPinName,
  isSupplyPinName,
  supplyVoltsOf,
} from './boardPins.ts'
import type { AnalogPin, CircuitPart, CircuitSpec, PartPin } from './CircuitPart.ts'
import {
  boardPinOf,
  circuitFaults,
  I2C_LINES,
  isPowerless,
  LIGHTS_IN_ONE_CASE,
  SIGNALS,
  SUPPLIES,
} from './circuitFaults.ts'
import { followCurrent, lightBehind, pathsOf } from './currentPaths.ts'
import {
  type Diagram,
  type DiagramPart,
  findBoardParts,
  parseDiagram,
  partIdOf,
  pinNameOf,
} from './diagram.ts'
import { missingPinWarnings } from './missingPins.ts'
import { buildNetlist, type Netlist, peersOf, traceToBoard, typeOf } from './netlist.ts'
import { withDefaultAttrs } from './partAttributes.ts'
import { findCatalogEntry, type PartCatalogEntry } from './partCatalog.ts'

/**
 * Wrong wiring never fails: it gives a warning, and the part acts as if it were not wired. The faults among the warnings
 * come first.
 */
export function buildCircuitSpec(
  diagram: Diagram,
  language?: Language,
): CircuitSpec & { warnings: string[]; faults: string[] } {
  const netlist = buildNetlist(diagram, language)
  const parts = diagram.parts.flatMap((part) => {
    const entry = findCatalogEntry(part.type)
    return entry && !isBoardType(entry.type) ? bindPart(part, entry, netlist) : []
  })
  const spec = {
    boards: findBoardParts(diagram).map(({ id }) => id),
    parts,
    wiredPins: wiredBoardPins(netlist)
      .map(pinNameOf)
      .map((name) => findBoardPin(name)?.name ?? name.toUpperCase()),
    analogPins: findAnalogPins(netlist, parts),
    unknownInputs: findUnknownInputs(netlist),
    resetPins: wiredBoardPins(netlist)
      .filter((pin) => isResetPinName(pinNameOf(pin)))
      .map((pin) => followCurrent(netlist, pin)),
  }
  // What lies there without a wire does not belong to the circuit yet.
  const inUse = parts.filter(({ pins }) => Object.values(pins).some(({ isWired }) => isWired))
  return {
    ...spec,
    faults: circuitFaults(netlist, { ...spec, parts: inUse }, language),
    warnings: [
      ...circuitFaults(netlist, spec, language),
      ...netlist.warnings,
      ...missingPinWarnings(diagram, language),
      ...unknownWarnings(netlist, language),
    ],
  }
}

/** Of a `diagram.json`; none where it cannot be read. */
export function faultsIn(diagramText: string, language?: Language): string[] {
  const parsed = parseDiagram(diagramText, language)
  return parsed.ok ? buildCircuitSpec(parsed.diagram, language).faults : []
}

/** No signal gets through a part that the catalogue lacks, such as a breadboard: all behind it stays dead. */
function unknownWarnings({ parts }: Netlist, language?: Language): string[] {
  return [...parts].flatMap(([id, { type, pins }]) =>
    pins.length === 0 || isBoardType(type) || findCatalogEntry(type)
      ? []
      : tCircuit('wiring.unknownPart', language, { id, type }),
  )
}

function bindPart({ id, type, attrs }: DiagramPart, entry: PartCatalogEntry, netlist: Netlist): CircuitPart {
  const pins = Object.fromEntries(entry.pins.map((name) => [name, bindPin(`${id}:${name}`, netlist)]))
  for (const group of entry.pinGroups ?? []) {
    const ends = group.map((name) => pins[name]!)
    const wired = ends.find(({ isWired }) => isWired) ?? ends.find(({ deadEnd }) => deadEnd)
    if (wired) for (const name of group) pins[name] = wired
  }
  const part: CircuitPart = { id, type, attrs: withDefaultAttrs(type, attrs), pins }
  part.isPowerless = isPowerless(part)
  if (entry.type === 'wokwi-led') {
    // Current that comes to the anode has left the LED before it at its cathode.
    const pathsFrom = (leg: string, metAt: 'A' | 'C') =>
      pathsOf(followCurrent(netlist, `${id}:${leg}`, metAt) ?? { branches: [] })
    part.paths = { A: pathsFrom('A', 'C'), C: pathsFrom('C', 'A') }
  }
  if (entry.attrs.some(({ key }) => key === 'i2cAddress'))
    part.i2cReady = I2C_LINES.every((line) => boardPinOf(part, line) === line.fixed)
  return part
}

function bindPin(endpoint: string, netlist: Netlist): PartPin {
  const peers = peersOf(netlist, endpoint).filter((pin) => partIdOf(pin) !== partIdOf(endpoint))
  const onBoard = peers.filter((pin) => isBoardType(typeOf(netlist, pin)))
  const names = onBoard.map(pinNameOf)
  const isAlone = onBoard.length === peers.length
  if (isAlone && names.length > 0 && names.every((name) => isOfNoUse(name, endpoint, netlist)))
    return { ground: false, power: false, isWired: false, isAlone, deadEnd: names.join(', ') }
  if (LIGHTS_IN_ONE_CASE.includes(typeOf(netlist, endpoint))) {
    const [way] = pathsOf(followCurrent(netlist, endpoint) ?? { branches: [] })
    if (way && lightBehind(way.ohms) === 0)
      return { ground: false, power: false, isWired: false, isAlone, darkenedBy: way.resistors }
  }
  const supply = names.find(isSupplyPinName)
  return {
    ...traceToBoard(netlist, endpoint),
    isWired: peers.length > 0,
    isAlone,
    railLevel: names.some(isGroundPinName) ? false : supply !== undefined || undefined,
    directPin: names.map(findBoardPin).find(Boolean)?.name,
    volts: supply ? supplyVoltsOf(supply) : undefined,
  }
}

/**
 * RESET feeds nothing, the analog reference only what takes next to no current, and a signal pin neither a motor nor a
 * sensor that speaks at that very pin.
 */
function isOfNoUse(boardPin: string, endpoint: string, netlist: Netlist): boolean {
  const type = typeOf(netlist, endpoint)
  if (isReferencePinName(boardPin)) return !['wokwi-potentiometer', 'wokwi-resistor'].includes(type)
  const feedsMotor = type === 'wokwi-servo' && pinNameOf(endpoint) !== 'PWM'
  const feedsSpeaker =
    SUPPLIES.some(({ names }) => names.includes(pinNameOf(endpoint))) &&
    peersOf(netlist, endpoint).some(
      (pin) => partIdOf(pin) === partIdOf(endpoint) && SIGNALS.flat().includes(pinNameOf(pin)),
    )
  return isResetPinName(boardPin) || ((feedsMotor || feedsSpeaker) && findBoardPin(boardPin) !== undefined)
}

const findUnknownInputs = (netlist: Netlist): CircuitSpec['unknownInputs'] =>
  netlist.nets.flatMap(({ pins }) => {
    const onBoard = pins.filter((pin) => isBoardType(typeOf(netlist, pin))).map(pinNameOf)
    const boardPin = onBoard.map(findBoardPin).find(Boolean)?.name
    const unknown = pins.find(
      (pin) => !isBoardType(typeOf(netlist, pin)) && !findCatalogEntry(typeOf(netlist, pin)),
    )
    const isHeld =
      onBoard.some((name) => isGroundPinName(name) || isSupplyPinName(name)) ||
      pins.some((pin) => findCatalogEntry(typeOf(netlist, pin))?.category === 'input')
    return boardPin && unknown && !isHeld ? { id: partIdOf(unknown), boardPin } : []
  })

/** The Nano has two more, which cannot be simulated. */
const UNKNOWN_ANALOG_PIN = /^A[67]$/i

/** A knob or a sensor gives its pin the voltage by itself. */
function findAnalogPins(netlist: Netlist, parts: CircuitPart[]): AnalogPin[] {
  const taken = parts.flatMap(({ pins }) => [pins.SIG?.boardPin, pins.AO?.boardPin])
  return wiredBoardPins(netlist).flatMap((pin) => {
    if (UNKNOWN_ANALOG_PIN.test(pinNameOf(pin))) return { boardPin: pinNameOf(pin).toUpperCase() }
    const { name, analog } = findBoardPin(pinNameOf(pin)) ?? {}
    if (!name || analog === undefined || taken.includes(name)) return []
    return { boardPin: name, junction: followCurrent(netlist, pin) }
  })
}

const wiredBoardPins = ({ parts }: Netlist): string[] =>
  [...parts.values()].filter(({ type }) => isBoardType(type)).flatMap(({ pins }) => pins)

/** A circuit as the simulation needs it: each known part with what its pins reach on the board. */
import type { Language } from '../i18n/lookup.ts'
import { tCircuit } from '../i18n/texts/circuitTexts.ts'
import { isBoardType, isGroundPinName, isSupplyPinName } from './boardPins.ts'
import { type Diagram, type DiagramPart, partIdOf, pinNameOf } from './diagram.ts'
import { missingPinWarnings } from './missingPins.ts'
import { buildNetlist, type Netlist, peersOf, type TraceResult, traceToBoard } from './netlist.ts'
import { withDefaultAttrs } from './partAttributes.ts'
import { findCatalogEntry, type PartCatalogEntry } from './partCatalog.ts'

const I2C_LINES = [
  { line: 'SDA', otherName: 'DATA', fixed: 'A4' },
  { line: 'SCL', otherName: 'CLK', fixed: 'A5' },
]

/** A part needs one of each, at that level. */
const SUPPLIES = [
  { names: ['GND'], level: false },
  { names: ['VCC', 'V+', 'VIN', '3V3'], level: true },
]

export interface PartPin extends TraceResult {
  /** To anything at all, also to what the simulation does not know. */
  isWired: boolean
  /** To nothing but the board, if at all. */
  isAlone: boolean
  /** The level of the rail that it is wired to without a resistor. */
  railLevel?: boolean
}

export interface CircuitPart {
  id: string
  type: string
  /** The catalogue's defaults, overlaid by the diagram's. */
  attrs: Record<string, string>
  pins: Record<string, PartPin>
  /** For a part on the I2C bus: it is wired to the board's I2C pins. */
  i2cReady?: boolean
}

export interface CircuitSpec {
  parts: CircuitPart[]
}

/** Wrong wiring never fails: it gives a warning, and the part acts as if it were not wired. */
export function buildCircuitSpec(
  diagram: Diagram,
  language?: Language,
): CircuitSpec & { warnings: string[] } {
  const netlist = buildNetlist(diagram, language)
  const parts = diagram.parts.flatMap((part) => {
    const entry = findCatalogEntry(part.type)
    return entry && !isBoardType(entry.type) ? bindPart(part, entry, netlist) : []
  })
  const i2cParts = parts.filter(({ i2cReady }) => i2cReady !== undefined)
  return {
    parts,
    warnings: [
      ...netlist.warnings,
      ...missingPinWarnings(diagram, language),
      ...unknownWarnings(netlist, language),
      ...i2cWarnings(i2cParts, language),
      ...supplyWarnings(parts, language),
    ],
  }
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
    const wired = group.map((name) => pins[name]!).find(({ isWired }) => isWired)
    if (wired) for (const name of group) pins[name] = wired
  }
  const part: CircuitPart = { id, type, attrs: withDefaultAttrs(type, attrs), pins }
  if (entry.attrs.some(({ key }) => key === 'i2cAddress'))
    part.i2cReady = I2C_LINES.every((line) => boardPinOf(part, line) === line.fixed)
  return part
}

/** Most such parts are simulated as if they had power, which a real one would lack. */
function supplyWarnings(parts: CircuitPart[], language?: Language): string[] {
  return parts.flatMap(({ id, type, pins }) => {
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
    return faults.flatMap(([fault, names]) =>
      names.length > 0 ? tCircuit(fault, language, { id, pins: names.join(', ') }) : [],
    )
  })
}

function bindPin(endpoint: string, netlist: Netlist): PartPin {
  const peers = peersOf(netlist, endpoint).filter((pin) => partIdOf(pin) !== partIdOf(endpoint))
  const onBoard = peers.filter((pin) => isBoardType(netlist.parts.get(partIdOf(pin))?.type ?? ''))
  const names = onBoard.map(pinNameOf)
  return {
    ...traceToBoard(netlist, endpoint),
    isWired: peers.length > 0,
    isAlone: onBoard.length === peers.length,
    railLevel: names.some(isGroundPinName) ? false : names.some(isSupplyPinName) || undefined,
  }
}

const boardPinOf = ({ pins }: CircuitPart, { line, otherName }: (typeof I2C_LINES)[number]) =>
  (pins[line] ?? pins[otherName])?.boardPin

function i2cWarnings(i2cParts: CircuitPart[], language?: Language): string[] {
  const ofParts = i2cParts.flatMap(({ id, attrs, i2cReady }) => {
    if (attrs.pins?.toLowerCase() === 'full') return tCircuit('wiring.parallelLcd', language, { id })
    return i2cReady ? [] : tCircuit('wiring.i2cNotWired', language, { id })
  })
  const ofLines = I2C_LINES.flatMap((line) => {
    const pin = i2cParts.map((part) => boardPinOf(part, line)).find(Boolean)
    return pin && pin !== line.fixed ? tCircuit('wiring.i2cWrongPin', language, { ...line, pin }) : []
  })
  return [...ofParts, ...ofLines]
}

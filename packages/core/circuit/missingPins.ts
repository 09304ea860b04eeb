/** Wires to pins that their part does not have: nothing is connected there, and a misspelt pin looks like a dead part. */
import type { Language } from '../i18n/lookup.ts'
import { tCircuit } from '../i18n/texts/circuitTexts.ts'
import { BOARD_PIN_DEFS, findBoardPin, isBoardType, isGroundPinName, isSupplyPinName } from './boardPins.ts'
import { type Diagram, type DiagramPart, partIdOf, pinNameOf } from './diagram.ts'
import { findCatalogEntry } from './partCatalog.ts'

/** As the drawings of the Uno and the Nano name them. */
export const BOARD_PIN_NAMES = [...BOARD_PIN_DEFS.map(({ name }) => name), 'GND.1', '5V', '3.3V', 'VIN']
/** On the boards, but of no use to a circuit that is simulated. */
const IDLE_BOARD_PIN = /^(?:RESET(?:\.\d)?|A[67])$/i

/** A warning for each such end of a wire. Of a part that the catalogue lacks nothing is known. */
export function missingPinWarnings({ parts, connections }: Diagram, language?: Language): string[] {
  const ends = new Set(connections.flatMap(({ from, to }) => [from, to]).filter(pinNameOf))
  return [...ends].flatMap((end) => {
    const part = parts.find(({ id }) => id === partIdOf(end))
    const names = part && pinNamesOf(part)
    if (!names || hasPin(part, names, pinNameOf(end))) return []
    return tCircuit('wiring.noSuchPin', language, { end, pins: names.join(' ') })
  })
}

function pinNamesOf({ type, attrs }: DiagramPart): string[] | undefined {
  const entry = findCatalogEntry(type)
  if (entry?.category === 'board') return BOARD_PIN_NAMES
  // With the parallel interface this display has other pins.
  return attrs?.pins?.toLowerCase() === 'full' ? undefined : entry?.pins
}

const hasPin = ({ type }: DiagramPart, names: string[], name: string): boolean =>
  isBoardType(type)
    ? Boolean(findBoardPin(name)) ||
      isGroundPinName(name) ||
      isSupplyPinName(name) ||
      IDLE_BOARD_PIN.test(name)
    : names.includes(name)

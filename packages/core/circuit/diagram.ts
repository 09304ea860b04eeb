/** `diagram.json` as it is drawn and simulated: the sound parts and wires, with a warning for each that was skipped. */
import type { Language, TextValues } from '../i18n/lookup.ts'
import { type circuitTexts, tCircuit } from '../i18n/texts/circuitTexts.ts'
import { asNumber, asText } from '../json/coerce.ts'
import { isRecord } from '../json/isRecord.ts'
import { fieldsOf } from '../json/jsonFields.ts'
import { mapValues } from '../json/mapValues.ts'
import type { Result } from '../result.ts'
import { isBoardType } from './boardPins.ts'
import { type DiagramDoc, parseDiagramDoc } from './diagramDoc.ts'

/** Far beyond any breadboard; drawing a file without such a bound would stall the page. */
const MOST = { parts: 500, wires: 2000 }
/** A place beyond this counts as not given: one such part would stretch the drawing until nothing is to be seen. */
const FARTHEST = 100_000

export interface DiagramPart {
  id: string
  type: string
  left?: number
  top?: number
  /** Degrees, clockwise, about the centre of the part's box. */
  rotate?: number
  attrs?: Record<string, string>
}

/** Each end is `<part id>:<pin name>`. */
export interface DiagramConnection {
  from: string
  to: string
  color?: string
}

export interface Diagram {
  version: number
  parts: DiagramPart[]
  connections: DiagramConnection[]
}

/** Never throws; only a file that cannot be read as a whole fails. */
export function parseDiagram(
  text: string,
  language?: Language,
): Result<{ diagram: Diagram; warnings: string[] }> {
  const parsed = parseDiagramDoc(text, language)
  if (parsed.ok) return { ok: true, ...readDiagram(parsed.doc, language) }
  const isNoObject = parsed.error === tCircuit('diagram.notObject', language)
  return isNoObject ? { ok: false, error: tCircuit('diagram.noParts', language) } : parsed
}

export const docToDiagram = (doc: DiagramDoc): Diagram => readDiagram(doc).diagram

/** A wire in the list form or the record form; nothing when an end is missing. */
export function normalizeConnection(value: unknown): DiagramConnection | undefined {
  const { from, to, color } = Array.isArray(value)
    ? { from: value[0], to: value[1], color: value[2] }
    : fieldsOf(value)
  const wire = { from: asText(from), to: asText(to), color: typeof color === 'string' ? color : undefined }
  return wire.from && wire.to ? wire : undefined
}

export const partIdOf = (endpoint: string): string => endpoint.split(':', 1)[0]!
export const pinNameOf = (endpoint: string): string => endpoint.split(':', 2)[1] ?? ''

export const findBoardParts = ({ parts }: Diagram): DiagramPart[] =>
  parts.filter(({ type }) => isBoardType(type))

function readDiagram(doc: DiagramDoc, language?: Language): { diagram: Diagram; warnings: string[] } {
  const warnings: string[] = []
  const warn = (key: keyof typeof circuitTexts, values?: TextValues) =>
    warnings.push(tCircuit(key, language, values))
  if (doc.parts.length > MOST.parts || doc.connections.length > MOST.wires) warn('diagram.tooLarge', MOST)

  const parts = new Map<string, DiagramPart>()
  for (const part of doc.parts.slice(0, MOST.parts).map(normalizePart)) {
    if (!part) warn('diagram.badPart')
    else if (parts.has(part.id)) warn('diagram.duplicatePart', { id: part.id })
    else parts.set(part.id, part)
  }

  const connections: DiagramConnection[] = []
  for (const wire of doc.connections.slice(0, MOST.wires).map(normalizeConnection)) {
    if (!wire) warn('diagram.badWire')
    else if (parts.has(partIdOf(wire.from)) && parts.has(partIdOf(wire.to))) connections.push(wire)
    else warn('diagram.wireWithoutPart', { from: wire.from, to: wire.to })
  }
  return {
    diagram: { version: asNumber(doc.version) || 1, parts: [...parts.values()], connections },
    warnings,
  }
}

function normalizePart(value: unknown): DiagramPart | undefined {
  const raw = fieldsOf(value)
  const part: DiagramPart = { id: asText(raw.id || ''), type: asText(raw.type || '') }
  if (!part.id || !part.type) return undefined
  for (const key of ['left', 'top', 'rotate'] as const) {
    const number = raw[key]
    if (typeof number === 'number' && Math.abs(number) <= FARTHEST) part[key] = number
  }
  if (isRecord(raw.attrs)) part.attrs = mapValues(raw.attrs, asText)
  return part
}

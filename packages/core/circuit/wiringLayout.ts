/** Where a wiring drawing puts things: a box for each part on a grid, and each wired pin on the edge that faces its wire. */
import { type Diagram, type DiagramPart, partIdOf } from './diagram.ts'

export const MARGIN = 28
export const BOX_WIDTH = 200

const MAX_COLUMNS = 3
const COLUMN_GAP = 64
const ROW_GAP = 34
const FIRST_ROW_TOP = 90
const BOX_HEAD = 36
const BOX_FOOT = 10
const PIN_PITCH = 18
const BOARD_TYPE_PATTERN = /^wokwi-(arduino|esp32|stm32|raspberry-pi)/

export interface PinAnchor {
  /** As the connections spell it. */
  endpoint: string
  x: number
  y: number
  isRight: boolean
}

export interface PartBox {
  part: DiagramPart
  isBoard: boolean
  x: number
  y: number
  height: number
  /** The left edge's first. */
  pins: PinAnchor[]
}

export function layOutWiring(diagram: Diagram): { boxes: PartBox[]; width: number; bottom: number } {
  const isBoard = ({ type }: DiagramPart) => BOARD_TYPE_PATTERN.test(type)
  const others = diagram.parts.filter((part) => !isBoard(part)).sort((a, b) => byText(a.id, b.id))
  const parts = [...diagram.parts.filter(isBoard), ...others]
  const columns = Math.min(MAX_COLUMNS, Math.ceil(Math.sqrt(parts.length)))
  const pinsByPart = Map.groupBy(wiredPins(diagram, parts, columns), ({ endpoint }) => partIdOf(endpoint))

  const boxes: PartBox[] = []
  let y = FIRST_ROW_TOP
  for (let first = 0; first < parts.length; first += columns) {
    const row = parts.slice(first, first + columns).map((part, column) => {
      const x = MARGIN + column * (BOX_WIDTH + COLUMN_GAP)
      const sides = [false, true].map((isRight) =>
        (pinsByPart.get(part.id) ?? [])
          .filter((pin) => pin.isRight === isRight)
          .map(({ endpoint }, index) => ({
            endpoint,
            isRight,
            x: isRight ? x + BOX_WIDTH : x,
            y: y + BOX_HEAD + 6 + (index + 0.5) * PIN_PITCH,
          })),
      )
      const height = BOX_HEAD + Math.max(1, ...sides.map(({ length }) => length)) * PIN_PITCH + BOX_FOOT
      return { part, isBoard: isBoard(part), x, y, height, pins: sides.flat() }
    })
    boxes.push(...row)
    y += Math.max(...row.map(({ height }) => height)) + ROW_GAP
  }
  return { boxes, width: 2 * MARGIN + columns * BOX_WIDTH + (columns - 1) * COLUMN_GAP, bottom: y }
}

/** A pin's last wire decides its side, its first wire its place: those that leave come first, by where they lead. */
function wiredPins({ connections }: Diagram, parts: DiagramPart[], columns: number) {
  const indexes = new Map(parts.map(({ id }, index) => [id, index]))
  const pins = new Map<string, { endpoint: string; isRight: boolean; rank: number }>()
  const place = (endpoint: string, isRight: boolean, rank: number) =>
    pins.set(endpoint, { endpoint, isRight, rank: pins.get(endpoint)?.rank ?? rank })

  for (const { from, to } of connections) {
    const [start, end] = [indexes.get(partIdOf(from))!, indexes.get(partIdOf(to))!]
    const leadsRight = ((start % columns) - (end % columns) || start - end) <= 0
    place(from, leadsRight, end)
    place(to, !leadsRight, parts.length + start)
  }
  return [...pins.values()].sort((a, b) => a.rank - b.rank || byText(a.endpoint, b.endpoint))
}

const byText = (a: string, b: string) => Number(a > b) - Number(a < b)

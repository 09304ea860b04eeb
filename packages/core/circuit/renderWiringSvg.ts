/** A circuit as a sheet of paper that needs nothing else: boxes, wires, and the list of connections. */
import type { Language, TextValues } from '../i18n/lookup.ts'
import { type drawingTexts, tDrawing } from '../i18n/texts/drawingTexts.ts'
import { tShared } from '../i18n/texts/sharedTexts.ts'
import type { Result } from '../result.ts'
import { cutText } from '../text/cutText.ts'
import { type DiagramConnection, parseDiagram } from './diagram.ts'
import { partValue } from './partAttributes.ts'
import { BOX_WIDTH, layOutWiring, MARGIN, type PartBox, type PinAnchor } from './wiringLayout.ts'

const DEFAULT_WIRE_COLOR = '#495057'
const WIRE_COLORS = new Map(
  Object.entries({
    black: '#212529',
    red: '#e03131',
    green: '#2f9e44',
    blue: '#1971c2',
    yellow: '#f59f00',
    orange: '#e8590c',
    purple: '#7048e8',
    brown: '#8d6e63',
    grey: '#868e96',
    gray: '#868e96',
    white: '#adb5bd',
  }),
)
const BEND = 34
const LEGEND_ROWS = 40
const LEGEND_PITCH = 17
const FONT = 'ui-monospace, SFMono-Regular, Menlo, Consolas, monospace'
const STYLE = `<style>
  text { fill: #1f2328; }
  .title { font-size: 17px; font-weight: 700; }
  .meta { font-size: 11px; fill: #6e7781; }
  .id { font-size: 12px; font-weight: 700; }
  .type { font-size: 10px; fill: #6e7781; }
  .pin { font-size: 10.5px; fill: #3d444d; }
  .sect { font-size: 12px; font-weight: 700; }
  .legend { font-size: 11px; fill: #3d444d; }
</style>`

type Say = (key: keyof typeof drawingTexts, values?: TextValues) => string

interface WiringDrawing {
  svg: string
  stats: { parts: number; connections: number; unconnected: string[] }
}

export function renderWiringSvg(
  diagramText: string,
  { title, language }: { title?: string; language?: Language } = {},
): Result<WiringDrawing> {
  const parsed = parseDiagram(diagramText, language)
  if (!parsed.ok) return parsed
  const { parts, connections } = parsed.diagram
  if (parts.length === 0) return { ok: false, error: tDrawing('noParts', language) }

  const say: Say = (key, values) => tDrawing(key, language, values)
  const { boxes, width, bottom } = layOutWiring(parsed.diagram)
  const height = bottom + 56 + Math.min(connections.length, LEGEND_ROWS + 1) * LEGEND_PITCH
  const anchors = new Map(boxes.flatMap(({ pins }) => pins.map((pin) => [pin.endpoint, pin])))
  const unconnected = boxes.filter(({ pins }) => pins.length === 0).map(({ part }) => part.id)
  const lines = [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" font-family="${FONT}">`,
    STYLE,
    `<rect width="${width}" height="${height}" fill="#ffffff"/>`,
    text('title', MARGIN, 34, say('title', { title: fit(title || say('untitled'), 80) })),
    text('meta', MARGIN, 52, say('counts', { parts: parts.length, connections: connections.length })),
    text('meta', MARGIN, 68, say('schematic')),
    ...boxes.flatMap(drawBox),
    // Over the boxes: a wire that passed behind one would seem to end at that part's pin.
    ...connections.flatMap(({ from, to, color }) =>
      drawWire(anchors.get(from)!, anchors.get(to)!, inkOf(color)),
    ),
    ...boxes.flatMap((box) => labelBox(box, say)),
    ...drawLegend(connections, bottom, say),
    ...(unconnected.length > 0
      ? [
          text(
            'meta',
            MARGIN,
            height - 12,
            say('unconnected', { ids: unconnected.join(tShared('common.listSeparator', language)) }),
          ),
        ]
      : []),
    '</svg>',
  ]
  const stats = { parts: parts.length, connections: connections.length, unconnected }
  return { ok: true, svg: lines.join('\n'), stats }
}

function drawBox({ isBoard, x, y, height, pins }: PartBox): string[] {
  return [
    `<rect x="${x}" y="${y}" width="${BOX_WIDTH}" height="${height}" rx="6" fill="${isBoard ? '#eef2f6' : '#ffffff'}" stroke="#c9d1d9" stroke-width="1.2"/>`,
    ...pins.map((pin) => dot(pin, 2.2, '#6e7781')),
  ]
}

/** Last of all, so that no wire cuts through a name. */
function labelBox({ part, x, y, pins }: PartBox, say: Say): string[] {
  const labelPin = (pin: PinAnchor) => {
    const name = fit(pin.endpoint.slice(part.id.length + 1) || say('unnamed'), 18)
    const [inset, anchor] = pin.isRight ? [-10, 'end'] : [10, 'start']
    return text('pin', pin.x + inset, pin.y + 3.5, name, ` text-anchor="${anchor}"`)
  }
  return [
    text('id', x + 10, y + 16, fit(part.id, 22)),
    text('type', x + 10, y + 30, fit([partValue(part), part.type].filter(Boolean).join(' · '), 26)),
    ...pins.map(labelPin),
  ]
}

function drawWire(from: PinAnchor, to: PinAnchor, ink: string): string[] {
  const bend = ({ x, y, isRight }: PinAnchor) => `${isRight ? x + BEND : x - BEND} ${y}`
  const curve = (stroke: string, width: number) =>
    `<path d="M ${from.x} ${from.y} C ${bend(from)}, ${bend(to)}, ${to.x} ${to.y}" fill="none" stroke="${stroke}" stroke-width="${width}" stroke-linecap="round"/>`
  return [curve('#ffffff', 3.6), curve(ink, 1.6), dot(from, 2.4, ink), dot(to, 2.4, ink)]
}

function drawLegend(connections: DiagramConnection[], top: number, say: Say): string[] {
  const rowAt = (index: number) => top + 32 + index * LEGEND_PITCH
  const rows = connections.slice(0, LEGEND_ROWS).flatMap(({ from, to, color }, index) => {
    const y = rowAt(index)
    const wire = `${from}  ↔  ${to}`
    return [
      `<line x1="${MARGIN}" y1="${y - 4}" x2="50" y2="${y - 4}" stroke="${inkOf(color)}" stroke-width="2.4"/>`,
      text('legend', 58, y, color ? say('colored', { wire, color }) : wire),
    ]
  })
  const more = connections.length - LEGEND_ROWS
  if (more > 0) rows.push(text('legend', 58, rowAt(LEGEND_ROWS), say('more', { n: more })))
  if (connections.length === 0) rows.push(text('legend', 58, rowAt(0), say('none')))
  return [text('sect', MARGIN, top + 12, say('connections')), ...rows]
}

const inkOf = (color = '') => WIRE_COLORS.get(color.toLowerCase()) ?? DEFAULT_WIRE_COLOR

const fit = (words: string, length: number) =>
  words.length > length ? `${cutText(words, length - 1)}…` : words

const dot = ({ x, y }: PinAnchor, radius: number, fill: string) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}"/>`

/** The only way from the document into the drawing. One control character would make the whole file unreadable. */
function text(className: string, x: number, y: number, words: string, attributes = ''): string {
  const escaped = words
    .replace(/\p{Cc}/gu, ' ')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
    .replaceAll("'", '&#39;')
  return `<text x="${x}" y="${y}" class="${className}"${attributes}>${escaped}</text>`
}

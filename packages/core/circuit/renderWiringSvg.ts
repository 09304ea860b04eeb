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
const LEGEND_LEFT = 58
const [TITLE_PX, SMALL_PX] = [17, 11]
const SMALL_PITCH = 14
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
  const { boxes, width: widthOfBoxes, bottom } = layOutWiring(parsed.diagram)
  const anchors = new Map(boxes.flatMap(({ pins }) => pins.map((pin) => [pin.endpoint, pin])))
  const unconnected = boxes.filter(({ pins }) => pins.length === 0).map(({ part }) => part.id)
  const heading = say('title', { title: fit(title || say('untitled'), 80) })
  const legend = legendOf(connections, say)
  const note = say('schematic')
  // Wide enough for the note in two lines, and for every other text.
  const width = Math.max(
    widthOfBoxes,
    2 * MARGIN + widthOf(heading, TITLE_PX),
    2 * MARGIN + Math.ceil(widthOf(note, SMALL_PX) * 0.6),
    ...unconnected.map((id) => 2 * MARGIN + widthOf(id, SMALL_PX)),
    ...legend.map(({ words }) => LEGEND_LEFT + widthOf(words, SMALL_PX) + MARGIN),
  )
  const ids = unconnected.join(tShared('common.listSeparator', language))
  const footer = ids ? breakLines(say('unconnected', { ids }), width - 2 * MARGIN) : []
  const footerTop = bottom + 44 + Math.min(connections.length, LEGEND_ROWS + 1) * LEGEND_PITCH
  const height = footerTop + 12 + Math.max(0, footer.length - 1) * SMALL_PITCH
  const lines = [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" font-family="${FONT}">`,
    STYLE,
    `<rect width="${width}" height="${height}" fill="#ffffff"/>`,
    text('title', MARGIN, 34, heading),
    text('meta', MARGIN, 52, say('counts', { parts: parts.length, connections: connections.length })),
    ...breakLines(note, width - 2 * MARGIN).map((words, index) =>
      text('meta', MARGIN, 68 + index * SMALL_PITCH, words),
    ),
    ...boxes.flatMap(drawBox),
    // Over the boxes: a wire that passed behind one would seem to end at that part's pin.
    ...connections.flatMap(({ from, to, color }) =>
      drawWire(anchors.get(from)!, anchors.get(to)!, inkOf(color)),
    ),
    ...boxes.flatMap((box) => {
      const labels = labelBox(box, say)
      return [...labels.map((label) => edgeOf(label, fillOf(box))), ...labels]
    }),
    text('sect', MARGIN, bottom + 12, say('connections')),
    ...legend.flatMap(({ words, ink }, index) =>
      drawLegendRow(words, ink, bottom + 32 + index * LEGEND_PITCH),
    ),
    ...footer.map((words, index) => text('meta', MARGIN, footerTop + index * SMALL_PITCH, words)),
    '</svg>',
  ]
  const stats = { parts: parts.length, connections: connections.length, unconnected }
  return { ok: true, svg: lines.join('\n'), stats }
}

const fillOf = ({ isBoard }: PartBox) => (isBoard ? '#eef2f6' : '#ffffff')

function drawBox(box: PartBox): string[] {
  const { x, y, height, pins } = box
  return [
    `<rect x="${x}" y="${y}" width="${BOX_WIDTH}" height="${height}" rx="6" fill="${fillOf(box)}" stroke="#c9d1d9" stroke-width="1.2"/>`,
    ...pins.map((pin) => dot(pin, 2.2, '#6e7781')),
  ]
}

/** Keeps a wire that passes behind a name away from its letters. */
const edgeOf = (label: string, color: string) =>
  label.replace('<text ', `<text stroke="${color}" stroke-width="3" stroke-linejoin="round" `)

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

function legendOf(connections: DiagramConnection[], say: Say): { words: string; ink?: string }[] {
  if (connections.length === 0) return [{ words: say('none') }]
  const rows = connections.slice(0, LEGEND_ROWS).map(({ from, to, color }) => {
    const wire = `${from}  ↔  ${to}`
    return { words: color ? say('colored', { wire, color }) : wire, ink: inkOf(color) }
  })
  const more = connections.length - LEGEND_ROWS
  return more > 0 ? [...rows, { words: say('more', { n: more }) }] : rows
}

const drawLegendRow = (words: string, ink: string | undefined, y: number): string[] => [
  ...(ink
    ? [`<line x1="${MARGIN}" y1="${y - 4}" x2="50" y2="${y - 4}" stroke="${ink}" stroke-width="2.4"/>`]
    : []),
  text('legend', LEGEND_LEFT, y, words),
]

/** Enough for any of the fonts: a Latin letter has some 0.6 of the height, a Chinese one all of it. */
const widthOf = (words: string, fontPx: number) =>
  Math.ceil([...words].reduce((sum, letter) => sum + (letter > '~' ? 1 : 0.62), 0) * fontPx)

/** Between words, and between any two Chinese letters. */
function breakLines(words: string, width: number): string[] {
  const lines: string[] = []
  for (const word of words.match(/(?:[!-~]+|[^!-~])[\s、，。]*/gu) ?? []) {
    const longer = (lines.at(-1) ?? '') + word
    if (lines.length > 0 && widthOf(longer, SMALL_PX) <= width) lines[lines.length - 1] = longer
    else lines.push(word)
  }
  return lines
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

/** Paints a plot on its canvas, as sharp as the screen allows. */
import { MAX_POINTS, type Plot } from './Plot.ts'

export const MARGIN = { left: 35, right: 6, top: 20, bottom: 20 }
const LABEL_HEIGHT = 12
const SERIES_COLORS = ['#00979D', '#f59e0b', '#3b82f6', '#ef4444', '#06b6d4', '#10b981']

interface Sheet {
  pen: CanvasRenderingContext2D
  width: number
  height: number
  baseline: number
  groundColor: string
  textColor: string
  mono: string
  xOf(index: number): number
  yOf(value: number): number
}

export function drawPlot(canvas: HTMLCanvasElement, plot: Plot, hoverX: number | undefined): void {
  const sheet = startSheet(canvas, plot)
  if (plot.series.length === 0) return
  for (const [column, values] of plot.series.entries()) {
    if (values.length >= 2) drawSeries(sheet, values, colorOf(column))
  }
  drawAxis(sheet, plot)
  drawNewestValues(sheet, plot)
  if (hoverX !== undefined) drawReadings(sheet, plot, hoverX)
}

/** Sizes the canvas and lays the ground and the grid. */
function startSheet(canvas: HTMLCanvasElement, plot: Plot): Sheet {
  const { clientWidth: width, clientHeight: height } = canvas
  const [pixelsWide, pixelsHigh] = [
    Math.round(width * devicePixelRatio),
    Math.round(height * devicePixelRatio),
  ]
  if (canvas.width !== pixelsWide) canvas.width = pixelsWide
  if (canvas.height !== pixelsHigh) canvas.height = pixelsHigh
  const style = getComputedStyle(canvas)
  const pen = canvas.getContext('2d')!
  pen.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0)

  const groundColor = style.getPropertyValue('--surface')
  pen.fillStyle = groundColor
  pen.fillRect(0, 0, width, height)
  const { yCenter, halfRange } = plot.range
  const baseline = height - MARGIN.bottom
  const yOf = (value: number) =>
    baseline - ((value - yCenter + halfRange) / (2 * halfRange)) * (baseline - MARGIN.top)

  pen.fillStyle = style.getPropertyValue('--border')
  for (const value of axisValues(plot)) pen.fillRect(MARGIN.left, yOf(value), width - MARGIN.left, 0.5)
  for (let column = 0; column < 8; column++) pen.fillRect((column * width) / 8, 0, 0.5, height)
  return {
    pen,
    width,
    height,
    baseline,
    groundColor,
    textColor: style.getPropertyValue('--text-2'),
    mono: style.getPropertyValue('--mono'),
    xOf: (index) => MARGIN.left + (index / (MAX_POINTS - 1)) * (width - MARGIN.left - MARGIN.right),
    yOf,
  }
}

const axisValues = ({ range }: Plot) =>
  [-1, -0.5, 0, 0.5, 1].map((share) => range.yCenter + share * range.halfRange)

function drawSeries({ pen, baseline, xOf, yOf }: Sheet, values: number[], color: string): void {
  pen.beginPath()
  for (const [index, value] of values.entries()) pen.lineTo(xOf(index), yOf(value))
  pen.strokeStyle = color
  pen.lineWidth = 1.5
  pen.lineJoin = 'bevel'
  pen.stroke()

  const shade = pen.createLinearGradient(0, MARGIN.top, 0, baseline)
  shade.addColorStop(0, `${color}38`)
  shade.addColorStop(1, `${color}05`)
  pen.lineTo(xOf(values.length - 1), baseline)
  pen.lineTo(xOf(0), baseline)
  pen.fillStyle = shade
  pen.fill()
}

/** Each stands beside its series, or just below another that has taken the place. */
function drawNewestValues(sheet: Sheet, { series }: Plot): void {
  const { pen, width, mono, yOf } = sheet
  pen.font = `bold 10px ${mono}`
  pen.textAlign = 'right'
  const newest = series.flatMap((values, column) =>
    values.length >= 2 ? { column, value: values.at(-1)! } : [],
  )
  let y = Number.NEGATIVE_INFINITY
  for (const { column, value } of newest.sort((a, b) => b.value - a.value)) {
    y = Math.max(yOf(value) - 4, y + LABEL_HEIGHT)
    drawLabel(sheet, value.toFixed(2), colorOf(column), width - 5, y)
  }
}

/** On a patch of ground: a figure cannot be read over a line of its own colour. */
function drawLabel({ pen, groundColor }: Sheet, text: string, color: string, x: number, y: number): void {
  const { width } = pen.measureText(text)
  pen.fillStyle = groundColor
  pen.fillRect((pen.textAlign === 'right' ? x - width : x) - 2, y - LABEL_HEIGHT + 3, width + 4, LABEL_HEIGHT)
  pen.fillStyle = color
  pen.fillText(text, x, y)
}

function drawAxis({ pen, textColor, mono, yOf }: Sheet, plot: Plot): void {
  const room = MARGIN.left - 5
  pen.fillStyle = textColor
  pen.font = `9px ${mono}`
  pen.textAlign = 'right'
  for (const value of axisValues(plot)) {
    // Squeezed rather than cut off: "1023.0" without its first digit is another number.
    pen.fillText(value.toFixed(1), room, yOf(value) + 3, room)
  }
}

function drawReadings(sheet: Sheet, plot: Plot, hoverX: number): void {
  const { pen, baseline, textColor, mono, xOf } = sheet
  pen.beginPath()
  pen.moveTo(hoverX, MARGIN.top)
  pen.lineTo(hoverX, baseline)
  pen.strokeStyle = textColor
  pen.lineWidth = 0.5
  pen.setLineDash([3, 3])
  pen.stroke()
  pen.setLineDash([])

  const index = Math.round((hoverX - xOf(0)) / (xOf(1) - xOf(0)))
  let y = 26
  pen.font = `10px ${mono}`
  pen.textAlign = 'left'
  for (const [column, values] of plot.series.entries()) {
    if (values[index] === undefined) continue
    drawLabel(sheet, `#${column + 1} ${values[index].toFixed(2)}`, colorOf(column), MARGIN.left + 4, y)
    y += LABEL_HEIGHT
  }
}

const colorOf = (column: number) => SERIES_COLORS[column % SERIES_COLORS.length]!

/**
 * The oscilloscope's screen: a trace that scrolls, with a pulse for each thing typed. Unseen, left alone or told to hold
 * still, it rests.
 */
import { isMotionReduced, systemWishesLessMotion } from '../../../base/isMotionReduced.ts'
import { composerStore } from '../composer/composerStore.ts'

const CELL = { width: 5, height: 9 }
const FRAME_MS = 1000 / 15
const MAX_STEP_MS = 250
const COLUMNS_PER_SECOND = 22
const NOISE = 0.085
const GAIN = 1.15
const PULSE = { height: 0.95, from: -7, to: 12, most: 40 }
const MAX_PIXEL_RATIO = 2

/** Answers the function that stops it. */
export function runScope(canvas: HTMLCanvasElement): () => void {
  const pen = canvas.getContext('2d')
  /** The column at the screen's left edge, and those at which pulses stand. */
  let phase = 0
  let pulses: number[] = []
  let size = { width: 0, height: 0 }
  let isInView = false
  let timer: ReturnType<typeof setInterval> | undefined
  let lastFrameAt = 0

  function draw(): void {
    if (!pen) return
    pen.clearRect(0, 0, size.width, size.height)
    drawGraticule(pen, size)
    drawTrace(pen, size, (x) => signalAt(x / CELL.width + phase, pulses))
  }

  function resize(): void {
    size = { width: canvas.clientWidth, height: canvas.clientHeight }
    if (!pen || size.width === 0) return
    const ratio = Math.min(devicePixelRatio || 1, MAX_PIXEL_RATIO)
    canvas.width = Math.round(size.width * ratio)
    canvas.height = Math.round(size.height * ratio)
    pen.scale(ratio, ratio)
    pen.fillStyle = pen.strokeStyle = getComputedStyle(canvas).color
    draw()
  }

  function advance(): void {
    const now = performance.now()
    phase += (Math.min(now - lastFrameAt, MAX_STEP_MS) / 1000) * COLUMNS_PER_SECOND
    lastFrameAt = now
    pulses = pulses.filter((column) => column - phase > -PULSE.to)
    draw()
  }

  function runOrRest(): void {
    clearInterval(timer)
    const isWatched = isInView && !document.hidden && document.documentElement.dataset.leftAlone === undefined
    if (isWatched && !isMotionReduced()) timer = setInterval(advance, FRAME_MS)
  }

  const sizes = new ResizeObserver(resize)
  const sight = new IntersectionObserver((entries) => {
    isInView = entries.at(-1)!.isIntersecting
    runOrRest()
  })
  const marks = new MutationObserver(runOrRest)
  const listening = new AbortController()
  sizes.observe(canvas)
  sight.observe(canvas)
  marks.observe(document.documentElement, { attributeFilter: ['data-reduced-motion', 'data-left-alone'] })
  document.addEventListener('visibilitychange', runOrRest, { signal: listening.signal })
  systemWishesLessMotion().addEventListener('change', runOrRest, { signal: listening.signal })
  const stopHearing = composerStore.subscribe((now, before) => {
    if (now.text.length <= before.text.length) return
    pulses = [...pulses, phase + Math.floor(size.width / CELL.width)].slice(-PULSE.most)
    draw()
  })

  return () => {
    clearInterval(timer)
    for (const observer of [sizes, sight, marks]) observer.disconnect()
    listening.abort()
    stopHearing()
  }
}

type Size = { width: number; height: number }

const lastRowOf = ({ height }: Size) => Math.floor(height / CELL.height) - 1

function signalAt(column: number, pulses: number[]): number {
  const noise =
    0.45 * Math.sin(1.7 * column) + 0.35 * Math.sin(3.1 * column + 1.2) + 0.2 * Math.sin(5.3 * column - 0.7)
  const bump = (distance: number) => Math.exp(-((distance / 1.35) ** 2))
  let sum = noise * NOISE
  for (const pulse of pulses) {
    const distance = column - pulse
    if (distance >= PULSE.from && distance <= PULSE.to)
      sum += PULSE.height * (bump(distance) - bump(distance - 3.4))
  }
  return Math.tanh(sum * GAIN)
}

function drawGraticule(pen: CanvasRenderingContext2D, size: Size): void {
  const bottom = lastRowOf(size)
  function dots(row: number, everyColumns: number, opacity: number): void {
    pen.globalAlpha = opacity
    for (let x = CELL.width / 2; x < size.width; x += everyColumns * CELL.width) {
      pen.fillRect(x - 0.5, (row + 0.5) * CELL.height - 0.5, 1, 1)
    }
  }
  for (const row of [0, bottom]) dots(row, 2, 0.3)
  for (let row = 1; row < bottom; row++) dots(row, 10, 0.14)
  dots(Math.round(bottom / 2), 2, 0.22)
}

function drawTrace(pen: CanvasRenderingContext2D, size: Size, signalAtPixel: (x: number) => number): void {
  const middle = lastRowOf(size) / 2
  const heightAt = (x: number) => (middle - signalAtPixel(x) * (middle - 0.3) + 0.5) * CELL.height
  const end = size.width - 2
  pen.lineJoin = pen.lineCap = 'round'
  pen.beginPath()
  for (let x = 0; x <= end; x += 2) pen.lineTo(x, heightAt(x))
  for (const [width, opacity] of [
    [4, 0.16],
    [1.4, 0.95],
  ] as const) {
    pen.lineWidth = width
    pen.globalAlpha = opacity
    pen.stroke()
  }
  for (const [radius, opacity] of [
    [3.2, 0.35],
    [1.7, 1],
  ] as const) {
    pen.globalAlpha = opacity
    pen.beginPath()
    pen.arc(end, heightAt(end), radius, 0, 2 * Math.PI)
    pen.fill()
  }
}

/** Keeps a canvas showing the numbers that the board prints, and lets the user zoom, drag and read them. */
import { bridge } from '../../base/bridge.ts'
import { clamp } from '../../base/kit/clamp.ts'
import { preferences } from '../../base/state/preferences.ts'
import { drawPlot, MARGIN } from './drawPlot.ts'
import { Plot, type PlotContent } from './Plot.ts'

const ZOOM_OUT = 1.15
const ZOOM_IN = 0.87
const KEY_PAN = 0.2

const KEYS: Record<string, (plot: Plot) => void> = {
  '+': (plot) => plot.zoom(ZOOM_IN, 0.5),
  '=': (plot) => plot.zoom(ZOOM_IN, 0.5),
  '-': (plot) => plot.zoom(ZOOM_OUT, 0.5),
  '0': (plot) => plot.resetRange(),
  ArrowUp: (plot) => plot.pan(-KEY_PAN),
  ArrowDown: (plot) => plot.pan(KEY_PAN),
}

/** Starts with an empty plot and runs until `signal` ends it. It draws at most once a frame, and only after a change. */
export function runPlotter(
  canvas: HTMLCanvasElement,
  signal: AbortSignal,
  onDraw: (content: PlotContent) => void,
): void {
  const plot = new Plot()
  const plotHeight = () => Math.max(1, canvas.clientHeight - MARGIN.top - MARGIN.bottom)
  let hoverX: number | undefined
  let dragY: number | undefined
  let isDrawPending = false

  function redraw() {
    if (isDrawPending) return
    isDrawPending = true
    requestAnimationFrame(() => {
      isDrawPending = false
      if (signal.aborted) return
      drawPlot(canvas, plot, hoverX)
      onDraw(plot.content)
    })
  }

  function on<Type extends keyof HTMLElementEventMap>(
    type: Type,
    react: (event: HTMLElementEventMap[Type]) => void,
  ) {
    canvas.addEventListener(type, react, { signal, passive: false })
    canvas.addEventListener(type, redraw, { signal, passive: true })
  }

  on('wheel', (event) => {
    event.preventDefault()
    // A touchpad also reports its sideways moves as a wheel.
    if (event.deltaY === 0) return
    plot.zoom(event.deltaY > 0 ? ZOOM_OUT : ZOOM_IN, clamp((event.offsetY - MARGIN.top) / plotHeight(), 0, 1))
  })
  on('pointerdown', ({ button, pointerId, clientY }) => {
    if (button !== 0) return
    canvas.setPointerCapture(pointerId)
    dragY = clientY
    hoverX = undefined
  })
  on('pointermove', ({ offsetX, clientY }) => {
    if (dragY === undefined) hoverX = offsetX
    else if (clientY !== dragY) {
      plot.pan((clientY - dragY) / plotHeight())
      dragY = clientY
    }
  })
  on('lostpointercapture', () => (dragY = undefined))
  on('pointerleave', () => (hoverX = undefined))
  on('dblclick', () => plot.resetRange())
  on('keydown', ({ key, ctrlKey, metaKey }) => ctrlKey || metaKey || KEYS[key]?.(plot))

  const resizing = new ResizeObserver(redraw)
  resizing.observe(canvas)
  const stopFollowingTheme = preferences.subscribe((now, before) => now.theme !== before.theme && redraw())
  const stopListening = bridge.monitor.onData(({ data }) => {
    plot.addLine(data)
    redraw()
  })
  signal.addEventListener('abort', () => {
    resizing.disconnect()
    stopFollowingTheme()
    stopListening()
  })
}

/**
 * Collects the port's lines and state, whichever tab is shown. The monitor's source is the board that has just been
 * connected or, while none is, the simulation that runs; the user may choose the other one.
 */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { bridge, onDisconnect } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { editorStore, onProjectSwitch, onTabsWritten } from '../editor/editorStore.ts'
import { simulationStore } from '../simulator/simulationStore.ts'
import { withTime } from './arrivalTime.ts'
import { baudRateOf, readSketchRate, sketchRates } from './baudRates.ts'
import { PAGE_LINES } from './heldLines.ts'
import { serialMonitorStore } from './serialMonitorStore.ts'

/** A fast board sends thousands of lines a second; they are drawn in batches. */
const BATCH_MS = 40
/** Where each batch replaces all that is drawn nobody can read along, and drawing would take most of the page's time. */
const FLOOD_BATCH_MS = 150
const MAX_BATCH = 20_000

export function followMonitor(): () => void {
  const { addOutput, setConnected, setConfig } = serialMonitorStore.getState()
  const waiting: string[] = []
  let unfinished = ''
  let begunAt: number | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let batchMs = BATCH_MS
  function flush() {
    clearTimeout(timer)
    timer = undefined
    batchMs = waiting.length < PAGE_LINES ? BATCH_MS : FLOOD_BATCH_MS
    addOutput(waiting.splice(0), unfinished)
  }
  const flushSoon = () => {
    timer ??= setTimeout(flush, batchMs)
  }
  /** A line has the time at which it began to show. */
  const shown = (data: string) =>
    serialMonitorStore.getState().showsTimes ? withTime(data, begunAt ?? Date.now()) : data

  /** A port that is open keeps its rate. */
  function showBaudRate() {
    const { connected, port } = serialMonitorStore.getState()
    if (!connected) setConfig(port, baudRateOf(editorStore.getState().project?.path))
  }
  const show = (source: 'hardware' | 'simulation') => serialMonitorStore.setState({ source })
  return joinStops(
    bridge.monitor.onData(({ data, leftOut }) => {
      flushSoon()
      if (leftOut) waiting.push(`${t('monitor.leftOut', { count: leftOut })}\n`)
      waiting.push(shown(data))
      unfinished = ''
      begunAt = undefined
      // A browser slows the timers of a hidden tab down to one a minute.
      if (waiting.length >= MAX_BATCH) flush()
    }),
    bridge.monitor.onUnfinished(({ data }) => {
      flushSoon()
      begunAt ??= Date.now()
      unfinished = shown(data)
    }),
    bridge.monitor.onStatus(({ connected, port, baudRate }) => {
      setConnected(connected)
      if (connected) setConfig(port, baudRate)
    }),
    onDisconnect(() => setConnected(false)),
    onProjectSwitch((project) => {
      showBaudRate()
      void readSketchRate(project)
    }),
    onTabsWritten(() => void readSketchRate(editorStore.getState().project)),
    sketchRates.subscribe(showBaudRate),
    serialMonitorStore.subscribe(({ connected }, before) => {
      if (connected === before.connected) return
      showBaudRate()
      if (connected) show('hardware')
      else if (simulationStore.getState().running) show('simulation')
    }),
    simulationStore.subscribe(({ running }, before) => {
      if (running && !before.running && !serialMonitorStore.getState().connected) show('simulation')
    }),
  )
}

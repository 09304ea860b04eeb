/** The serial monitor's connection and the lines that it has received. */
import { NewestLines } from '@larkspan/core/text/NewestLines.ts'
import { t } from '../../base/i18n/text.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { DEFAULT_BAUD_RATE } from './baudRates.ts'

interface SerialMonitorStore {
  /** Counts only in a project that has a simulation. */
  source: 'hardware' | 'simulation'
  connected: boolean
  /** The port of the last open request or status report. */
  port: string
  baudRate: number
  showsTimes: boolean
  /** The newest lines as they are shown: perhaps a time, then the text with its line break. */
  outputLines: string[]
  /** How far the next one has come, if it does not end for a while. */
  unfinishedLine: string
  /** How many lines came before those. With it a line keeps its number while older ones leave. */
  droppedCount: number
  setConnected(connected: boolean): void
  setConfig(port: string, baudRate: number): void
  toggleTimes(): void
  addOutput(lines: string[], unfinishedLine: string): void
  clearOutput(): void
}

export const serialMonitorStore = makeStore<SerialMonitorStore>((set) => ({
  source: 'hardware',
  connected: false,
  port: '',
  baudRate: DEFAULT_BAUD_RATE,
  showsTimes: false,
  outputLines: [],
  unfinishedLine: '',
  droppedCount: 0,
  setConnected: (connected) => set({ connected }),
  setConfig: (port, baudRate) => set({ port, baudRate }),
  toggleTimes: () => set(({ showsTimes }) => ({ showsTimes: !showsTimes })),
  addOutput(lines, unfinishedLine) {
    for (const line of lines) log.add(line)
    set({ ...shown(), unfinishedLine })
  },
  clearOutput() {
    log.clear()
    set({ ...shown(), unfinishedLine: '' })
  },
}))

const log = new NewestLines()
const shown = () => ({
  outputLines: log.copy(`${t('monitor.olderDropped')}\n`),
  droppedCount: log.dropped,
})

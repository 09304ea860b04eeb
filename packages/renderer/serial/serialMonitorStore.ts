/** The serial monitor's connection and the lines that it has received. */
import { makeStore } from '../kit/makeStore.ts'

export type MonitorSource = 'hardware' | 'simulation'

interface SerialMonitorStore {
  connected: boolean
  /** Port and rate of the last open request or status report. */
  port: string
  baudRate: number
  outputLines: string[]
  maxLines: number
  source: MonitorSource
  setSource(source: MonitorSource): void
  setConnected(connected: boolean): void
  setConfig(port: string, baudRate: number): void
  addOutput(line: string): void
  clearOutput(): void
}

export const serialMonitorStore = makeStore<SerialMonitorStore>((set) => ({
  connected: false,
  port: '',
  baudRate: 115200,
  outputLines: [],
  maxLines: 5000,
  source: 'hardware',
  setSource: (source) => set({ source }),
  setConnected: (connected) => set({ connected }),
  setConfig: (port, baudRate) => set({ port, baudRate }),
  addOutput: (line) =>
    set(({ outputLines, maxLines }) => ({ outputLines: [...outputLines, line].slice(-maxLines) })),
  clearOutput: () => set({ outputLines: [] }),
}))

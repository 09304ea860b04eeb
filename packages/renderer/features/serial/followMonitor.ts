/** Collects the port's lines and state, whichever tab is shown. */
import { onDisconnect, roreruzOZI } from '../../base/bridge.ts'
import { withTime } from './arrivalTime.ts'
import { serialMonitorStore } from './serialMonitorStore.ts'

/** A fast board sends thousands of lines a second; they are drawn in batches. */
const BATCH_MS = 40
const MAX_BATCH = 5000

export function followMonitor(): () => void {
  const { addOutput, setConnected, setConfig } = serialMonitorStore.getState()
  const waiting: string[] = []
  const flush = () => waiting.length > 0 && addOutput(...waiting.splice(0))

  const stopData = roreruzOZI.monitor.onData(({ data }) => {
    if (waiting.length === 0) setTimeout(flush, BATCH_MS)
    waiting.push(serialMonitorStore.getState().showsTimes ? withTime(data, Date.now()) : data)
    // A browser slows the timers of a hidden tab down to one a minute.
    if (waiting.length >= MAX_BATCH) flush()
  })
  const stopStatus = roreruzOZI.monitor.onStatus(({ connected, port, baudRate }) => {
    setConnected(connected)
    if (connected) setConfig(port, baudRate)
  })
  const stopConnection = onDisconnect(() => setConnected(false))
  return () => {
    stopConnection()
    stopData()
    stopStatus()
  }
}

/** Opens and closes the serial monitor's port. */
import { errorText } from '@larkspan/core/result.ts'
import { roreruzOZI } from '../bridge.ts'
import { deviceSelectionStore } from '../device/deviceSelectionStore.ts'
import { t } from '../i18n/text.ts'
import { ignoreFailure } from '../kit/ignoreFailure.ts'
import { showToast } from '../kit/showToast.ts'
import { ensureEditorVisible, uiStore } from '../workbench/uiStore.ts'
import { serialMonitorStore } from './serialMonitorStore.ts'

/** Does nothing without a selected port; a failure is a toast. */
export async function toggleSerialMonitor(): Promise<void> {
  const port = selectedPort()
  if (!port) return
  try {
    if (serialMonitorStore.getState().connected) return await closeMonitor()
    ensureEditorVisible()
    uiStore.getState().setBottomPanelTab('monitor')
    await openMonitor(port)
  } catch (error) {
    serialMonitorStore.getState().setConnected(false)
    console.error('[Monitor] toggle failed:', error)
    showToast(t('serial.toggleFailed', { msg: errorText(error) || t('terminal.unknownError') }))
  }
}

/** Frees the port for an upload, and afterwards listens again where the monitor listened before. */
export async function withMonitorClosed(work: () => Promise<void>): Promise<void> {
  const { connected, port } = serialMonitorStore.getState()
  if (!connected) return work()
  const reopenOn = port || selectedPort()
  await closeMonitor()
  try {
    await work()
  } finally {
    // A board that does not come back leaves the monitor disconnected, which its tab shows.
    await openMonitor(reopenOn).catch(ignoreFailure)
  }
}

async function openMonitor(port: string): Promise<void> {
  const { baudRate, setConfig, setConnected } = serialMonitorStore.getState()
  setConfig(port, baudRate)
  await roreruzOZI.monitor.open(port, baudRate)
  setConnected(true)
}

async function closeMonitor(): Promise<void> {
  await roreruzOZI.monitor.close()
  serialMonitorStore.getState().setConnected(false)
}

const selectedPort = () => deviceSelectionStore.getState().getCompileInfo().port

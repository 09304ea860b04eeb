import { expect, test, vi } from 'vitest'
import { uiStore } from '../../base/state/uiStore.ts'
import { deviceSelectionStore } from '../device/deviceSelectionStore.ts'
import { toggleSerialMonitor } from './monitorConnection.ts'
import { serialMonitorStore } from './serialMonitorStore.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))
vi.stubGlobal('window', new EventTarget())

test('the key for the monitor first shows one that is connected out of sight, and then disconnects it', async () => {
  deviceSelectionStore.getState().select('port', 'COM3')
  const press = async () => {
    await toggleSerialMonitor()
    return [serialMonitorStore.getState().connected, uiStore.getState().bottomPanelTab]
  }
  expect(await press()).toEqual([true, 'monitor'])
  uiStore.getState().setBottomPanelTab('output')
  expect(await press()).toEqual([true, 'monitor'])
  expect(await press()).toEqual([false, 'monitor'])
})

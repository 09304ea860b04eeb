/** The device panel of a plugin, the same for the page that draws it and the core that runs its bindings. */
import {
  ARDUINO_PLUGIN_ID,
  type CapabilityBinding,
  type DevicePanel,
  type DeviceSelector,
  type PluginManifest,
} from '../types/plugin.ts'

const internal = (service: string, method: string): CapabilityBinding => ({
  transport: 'internal',
  service,
  method,
})

/** For versions of the Arduino plugin from before manifests declared a panel. */
const DEFAULT_ARDUINO_DEVICE_PANEL: DevicePanel = {
  id: 'arduino-board-legacy',
  title: 'Arduino 设备',
  selectors: [
    {
      id: 'board',
      title: '开发板',
      key: 'fqbn',
      searchable: true,
      placeholder: '搜索开发板…',
      source: internal('arduinoCli', 'board.search'),
    },
    { id: 'port', title: '端口', key: 'port', source: internal('serialport', 'list') },
  ],
  optionLoader: internal('arduinoCli', 'board.details'),
  optionSet: internal('state', 'setBoardOption'),
}

export function devicePanelOf(manifest: PluginManifest | null | undefined): DevicePanel | undefined {
  return (
    manifest?.devicePanel ?? (manifest?.id === ARDUINO_PLUGIN_ID ? DEFAULT_ARDUINO_DEVICE_PANEL : undefined)
  )
}

/** Under which a choice is passed on. It also tells the board's selector and the port's from all others. */
const keyOf = ({ id, key = id }: DeviceSelector) => key

export const isBoardSelector = (selector: DeviceSelector): boolean =>
  ['fqbn', 'board'].includes(keyOf(selector))

export const isPortSelector = (selector: DeviceSelector): boolean => keyOf(selector) === 'port'

/** What the user has picked in the device panel: every compile, upload and agent turn reads it. It is never stored. */
import type { CapabilityParams, DeviceItem } from '@larkspan/core/types/build.ts'
import { makeStore } from '../../base/kit/makeStore.ts'

/** The choices by the id of their selector. */
type DeviceSelection = Record<string, DeviceItem>

interface DeviceSelectionStore {
  /** The plugin whose device panel is shown. */
  pluginId: string | null
  selected: DeviceSelection
  optionValues: Record<string, string>
  setPlugin(pluginId: string | null): void
  select(selectorId: string, value: string, label?: string): void
  setOptionValue(optionId: string, value: string): void
  setOptionValues(optionValues: Record<string, string>): void
  clearDeviceSelection(): void
  /** The board id with its options: `arduino:avr:nano:cpu=atmega328old`. */
  getFullFQBN(): string
  getCompileInfo(): { fqbn: string; fullFQBN: string; port: string; board: string }
  buildCapabilityParams(projectPath: string, project?: { name: string }): CapabilityParams
}

export const deviceSelectionStore = makeStore<DeviceSelectionStore>((set, get) => ({
  pluginId: null,
  selected: {},
  optionValues: {},
  setPlugin: (pluginId) => set({ pluginId }),
  select: (id, value, label = value) => set({ selected: { ...get().selected, [id]: { value, label } } }),
  setOptionValue: (id, value) => set({ optionValues: { ...get().optionValues, [id]: value } }),
  setOptionValues: (optionValues) => set({ optionValues }),
  clearDeviceSelection: () => set({ selected: {}, optionValues: {} }),

  getFullFQBN() {
    const base = fqbnOf(get().selected)
    const options = Object.entries(get().optionValues)
      .filter(([, value]) => value)
      .map(([id, value]) => `${id}=${value}`)
    return base && options.length > 0 ? `${base}:${options.join(',')}` : base
  },

  getCompileInfo() {
    const { selected, getFullFQBN } = get()
    return {
      fqbn: fqbnOf(selected),
      fullFQBN: getFullFQBN(),
      port: selected.port?.value ?? '',
      board: selected.board?.label || selected.fqbn?.label || '',
    }
  },

  buildCapabilityParams(projectPath, project) {
    const { selected, optionValues } = get()
    const fqbn = fqbnOf(selected)
    return {
      projectPath,
      ...(project && { project: project.name }),
      ...(fqbn && { fqbn, board: fqbn }),
      ...(Object.keys(optionValues).length > 0 && { options: { ...optionValues } }),
      ...selectionFields(selected),
    }
  },
}))

/** The arguments of a device panel's actions. */
export function deviceArgs(): Record<string, unknown> {
  const { selected } = deviceSelectionStore.getState()
  return { port: '', fqbn: fqbnOf(selected), ...selectionFields(selected) }
}

const fqbnOf = (selected: DeviceSelection): string => selected.fqbn?.value || selected.board?.value || ''

/** The whole selection, and each value under its selector's id. */
function selectionFields(selected: DeviceSelection): Record<string, unknown> {
  const values = Object.entries(selected).map(([id, { value }]) => [id, value])
  return { device: { ...selected }, ...Object.fromEntries(values) }
}

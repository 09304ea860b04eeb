/** What the user has picked in the device panel: every compile, upload and agent turn reads it. It is never stored. */
import { isPortSelector } from '@larkspan/core/plugins/devicePanelOf.ts'
import type { CapabilityParams, DeviceItem } from '@larkspan/core/types/build.ts'
import type { DeviceSelector } from '@larkspan/core/types/plugin.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { toolchainStore } from '../toolchain/toolchainStore.ts'

/** The choices by the id of their selector. */
type DeviceSelection = Record<string, DeviceItem>

interface Choices {
  selected: DeviceSelection
  optionValues: Record<string, string>
}

/** The choices at the top are the open project's. */
interface DeviceSelectionStore extends Choices {
  /** The plugin whose device panel is shown. */
  pluginId: string | null
  /** What was chosen in the panels of plugins that do not build the project. */
  elsewhere: Record<string, Choices>
  setPlugin(pluginId: string | null): void
  /** This and the next two change the project's choices, unless the plugin that is named does not build it. */
  select(selectorId: string, value: string, label?: string, pluginId?: string): void
  setOptionValue(optionId: string, value: string, pluginId?: string): void
  setOptionValues(optionValues: Record<string, string>, pluginId?: string): void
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
  elsewhere: {},
  setPlugin: (pluginId) => set({ pluginId }),
  select: (id, value, label = value, pluginId) =>
    set(
      changed(get(), pluginId, ({ selected, optionValues }) => ({
        selected: { ...selected, [id]: { value, label } },
        // They were another board's.
        optionValues: id === 'board' && value !== selected.board?.value ? {} : optionValues,
      })),
    ),
  setOptionValue: (id, value, pluginId) =>
    set(changed(get(), pluginId, ({ optionValues }) => ({ optionValues: { ...optionValues, [id]: value } }))),
  setOptionValues: (optionValues, pluginId) => set(changed(get(), pluginId, () => ({ optionValues }))),
  clearDeviceSelection: () => set({ selected: {}, optionValues: {}, elsewhere: {} }),

  getFullFQBN: () => fullFqbnOf(get()),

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

/** What a plugin works with: the project's choices, and over them those of its own panel. */
export function choicesFor(pluginId: string, state = deviceSelectionStore.getState()): Choices {
  const own = isElsewhere(pluginId) ? state.elsewhere[pluginId] : undefined
  return own ? { ...own, selected: { ...state.selected, ...own.selected } } : state
}

/** The port is chosen by the agent and the project too, who do not know what its selector is called. */
export const chosenIn = (selector: DeviceSelector, { selected }: Choices): DeviceItem | undefined =>
  selected[isPortSelector(selector) ? 'port' : selector.id]

/** The arguments of a plugin's actions. */
export function deviceArgs(pluginId: string): Record<string, unknown> {
  const { selected } = choicesFor(pluginId)
  return { port: '', fqbn: fqbnOf(selected), ...selectionFields(selected) }
}

/** Where nothing builds the project, any plugin's panel may name the port that the monitor listens on. */
function isElsewhere(pluginId: string): boolean {
  const { info } = toolchainStore.getState()
  return info !== null && info.pluginId !== pluginId
}

function changed(
  state: DeviceSelectionStore,
  pluginId: string | undefined,
  change: (choices: Choices) => Partial<Choices>,
): Partial<DeviceSelectionStore> {
  if (!pluginId || !isElsewhere(pluginId)) return change(state)
  const own = state.elsewhere[pluginId] ?? { selected: {}, optionValues: {} }
  return { elsewhere: { ...state.elsewhere, [pluginId]: { ...own, ...change(own) } } }
}

export function fullFqbnOf({ selected, optionValues }: Choices): string {
  const base = fqbnOf(selected)
  const options = Object.entries(optionValues)
    .filter(([, value]) => value)
    .map(([id, value]) => `${id}=${value}`)
  return base && options.length > 0 ? `${base}:${options.join(',')}` : base
}

const fqbnOf = (selected: DeviceSelection): string => selected.fqbn?.value || selected.board?.value || ''

/** The whole selection, and each value under its selector's id. */
function selectionFields(selected: DeviceSelection): Record<string, unknown> {
  const values = Object.entries(selected).map(([id, { value }]) => [id, value])
  return { device: { ...selected }, ...Object.fromEntries(values) }
}

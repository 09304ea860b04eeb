/** A toolchain plugin's device screen: its selectors, the chosen board's options, and its actions. */

import { isBoardSelector, isPortSelector } from '@larkspan/core/plugins/devicePanelOf.ts'
import type { DevicePanel as Description, DeviceSelector as Selector } from '@larkspan/core/types/plugin.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { Plug } from 'lucide-react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { Field } from '../../base/kit/Field.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { Select } from '../../base/kit/Select.tsx'
import { Spinner } from '../../base/kit/Spinner.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { devicePanelStore } from '../device/devicePanelStore.ts'
import { choicesFor, chosenIn, deviceArgs, deviceSelectionStore } from '../device/deviceSelectionStore.ts'
import { rememberDevice } from '../device/rememberDevice.ts'
import { editorStore } from '../editor/editorStore.ts'
import { manifestText } from '../plugins/manifestText.ts'
import { runPluginCommand } from '../plugins/pluginCommands.ts'
import { commandEntry, type PluginCommandEntry, usePluginName } from '../plugins/pluginContributionStore.ts'
import { evaluateWhenClause } from '../plugins/whenClause.ts'
import { PluginViewFrame } from '../pluginViews/PluginViewFrame.tsx'
import { toolchainStore } from '../toolchain/toolchainStore.ts'
import { CommandButton, MoreMenu } from './CommandButton.tsx'
import { DeviceOptions } from './DeviceOptions.tsx'
import './devicePanel.css'

/**
 * Counted after trimming. It decides only which text an empty list shows; the search handler
 * passes on shorter queries as well.
 */
const MIN_QUERY_LENGTH = 2
/**
 * With six actions, four become buttons and two go into the menu; with four there is no menu.
 */
const ACTION_BUTTON_LIMIT = 4

export function DevicePanel({ pluginId }: { pluginId: string }) {
  const t = useText()
  const loaded = devicePanelStore((state) => state.loaded)
  const panel = devicePanelStore((state) => state.panel)
  const projectType = editorStore((state) => state.project?.projectType)
  const pluginName = usePluginName(pluginId)
  // This has to come before the check for the panel, or the screen for a missing panel would
  // appear while the panel is still loading. The hooks stand above both returns because React
  // needs the same hooks on every render.
  if (!loaded) return <Spinner size="sm" />
  if (!panel) return <NoDevicePanel />

  // Selectors and actions go through the same test. Without an open project, projectType is
  // undefined in it.
  const applies = ({ when }: { when?: string }) =>
    evaluateWhenClause(when, { projectType, activeToolchain: pluginId })
  // Hidden here means without a button. afterPick searches panel.actions itself, so a selector's
  // onSelect can still run a hidden action.
  const actions = (panel.actions ?? []).filter((action) => !action.hidden && applies(action))
  return (
    <div className="device-panel">
      <section>
        <h3>{t('device.title')}</h3>
        {panel.selectors.filter(applies).map((selector) => (
          <DeviceSelector
            key={selector.id}
            pluginId={pluginId}
            selector={selector}
            onPicked={() => afterPick(pluginId, panel, selector)}
          />
        ))}
      </section>
      <DeviceOptions pluginId={pluginId} />
      <ActionsSection
        pluginId={pluginId}
        entries={actions.map((action) => commandEntry({ pluginId, pluginName }, action))}
      />
      {panel.detailView && <PluginDetailView pluginId={pluginId} detailView={panel.detailView} />}
    </div>
  )
}

function PluginDetailView({
  pluginId,
  detailView,
}: { pluginId: string } & Required<Pick<Description, 'detailView'>>) {
  // The defaults come first, so a field of the same name in detailView wins. The viewId is built
  // from the result: plugin "probe" with the default id gives "plugin:probe:detail".
  const view = { id: 'detail', slot: 'sidebar', ...detailView } as const
  return (
    <div className="device-panel__detail">
      <PluginViewFrame entry={{ pluginId, pluginName: '', viewId: `plugin:${pluginId}:${view.id}`, view }} />
    </div>
  )
}

interface DeviceSelectorProps {
  pluginId: string
  selector: Selector
  onPicked(): void
}

/**
 * What can be chosen comes from devicePanelStore under the selector's id, what is chosen from
 * deviceSelectionStore under the plugin. The stored label goes along with the value, so the choice
 * can keep its name when a new search has replaced the items.
 */
function DeviceSelector({ pluginId, selector, onPicked }: DeviceSelectorProps) {
  const t = useText()
  const { id, searchable } = selector
  const title = manifestText(pluginId, selector.title)
  const placeholder = selector.placeholder && manifestText(pluginId, selector.placeholder)
  // A selector that the store does not know yet counts as an empty list that is neither loading
  // nor failed.
  const { items = [], loading, error, query = '' } = devicePanelStore((state) => state.selectors[id]) ?? {}
  const chosen = deviceSelectionStore((state) => chosenIn(selector, choicesFor(pluginId, state)))

  // The order decides which reason wins. In a searchable selector the query " a " trims to one
  // character and asks for more typing, even during a load or after an error; loading in turn
  // hides an earlier error.
  function whyEmpty(): string {
    if (searchable && query.trim().length < MIN_QUERY_LENGTH) return t('device.typeToSearch')
    if (loading) return t(searchable ? 'device.fetchingList' : 'device.loading')
    // Cuts the prefix that an Error gets when it is turned into a string: "Error: no port" shows
    // as "no port".
    if (error) return error.replace(/^Error: /, '')
    if (pluginId === ARDUINO_PLUGIN_ID && isBoardSelector(selector)) return t('device.noBoard')
    return t(searchable ? 'device.noMatch' : 'device.noDevices')
  }

  function pick(value: string) {
    // Looked up now, because the next search can replace the items. It is undefined if the value
    // is not among them.
    const label = items.find((item) => item.value === value)?.label
    // Under these names the rest of the workbench looks for the board and the port.
    const known = isBoardSelector(selector) ? 'board' : isPortSelector(selector) ? 'port' : id
    // The Set prevents a double write. A board selector with the id "target" is stored under
    // "target" and "board", one with the id "board" only once, and a selector for neither board
    // nor port only under its own id.
    for (const name of new Set([id, known]))
      deviceSelectionStore.getState().select(name, value, label, pluginId)
    // Has to follow the writes above, because afterPick reads the new choice back from the store.
    onPicked()
  }

  return (
    <Field label={title}>
      <Select
        ariaLabel={title}
        options={items}
        value={chosen?.value}
        valueLabel={chosen?.label}
        onChange={pick}
        placeholder={placeholder ?? (searchable ? t('device.search') : t('device.choose', { title }))}
        emptyText={whyEmpty()}
        searchable={searchable}
        onSearch={searchable ? (query) => devicePanelStore.getState().loadSelector(id, query) : undefined}
      />
    </Field>
  )
}

/**
 * Runs after each pick, with the choice already stored. The steps after rememberDevice are started
 * without waiting, so none of them holds up the selector.
 */
function afterPick(pluginId: string, panel: Description, selector: Selector): void {
  if (pluginId === ARDUINO_PLUGIN_ID) rememberDevice()
  const { fqbn, port } = deviceSelectionStore.getState().getCompileInfo()
  const projectPath = editorStore.getState().project?.path
  // Needs an open project, since the choice is passed on by project path. A failure is ignored and
  // leaves the pick as it is.
  if (projectPath) bridge.ai.chooseDevice(projectPath, fqbn, port).catch(ignoreFailure)
  // Only a new board loads the options again; after picking a port they stay as they are.
  if (isBoardSelector(selector)) void devicePanelStore.getState().loadOptions(pluginId)
  // A selector without onSelect matches no action, so nothing runs. Otherwise deviceArgs is called
  // after the pick was stored, so the command works with the new choice.
  const action = panel.actions?.find(({ id }) => id === selector.onSelect)
  if (action)
    void runPluginCommand(commandEntry({ pluginId, pluginName: pluginId }, action), deviceArgs(pluginId))
}

function ActionsSection({ pluginId, entries }: { pluginId: string; entries: PluginCommandEntry[] }) {
  const t = useText()
  const getArgs = () => deviceArgs(pluginId)
  // Without an action that applies, the heading is left out too.
  if (entries.length === 0) return null
  return (
    <section>
      <h3>{t('device.actions')}</h3>
      <div className="command-bar">
        {entries.slice(0, ACTION_BUTTON_LIMIT).map((entry) => (
          <CommandButton key={entry.qualifiedId} entry={entry} getArgs={getArgs} />
        ))}
        {entries.length > ACTION_BUTTON_LIMIT && (
          <MoreMenu entries={entries.slice(ACTION_BUTTON_LIMIT)} getArgs={getArgs} />
        )}
      </div>
    </section>
  )
}

/**
 * Only where a toolchain is needed does the panel offer a way on, a button that opens the plugin
 * settings. Otherwise it just says that there is no device screen.
 */
function NoDevicePanel() {
  const t = useText()
  const needsToolchain = toolchainStore((state) => state.needsToolchain)
  if (!needsToolchain)
    return <EmptyPanel icon={<Plug />} title={t('device.none')} desc={t('device.noneHint')} />
  const toMarket = (
    <Button variant="primary" size="sm" onClick={() => uiStore.getState().openSettings('plugins')}>
      {t('device.toMarket')}
    </Button>
  )
  return (
    <EmptyPanel
      icon={<Plug />}
      title={t('device.undeclared')}
      desc={t('device.undeclaredHint')}
      action={toMarket}
    />
  )
}

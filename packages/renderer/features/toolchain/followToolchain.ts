/** Asks for the toolchain and the plugins' contributions at the start, with each project, and when plugins change. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { bridge } from '../../base/bridge.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { editorStore, onProjectSwitch } from '../editor/editorStore.ts'
import { pluginContributionStore } from '../plugins/pluginContributionStore.ts'
import { toolchainStore } from './toolchainStore.ts'

export function followToolchain(): () => void {
  reload()
  return joinStops(
    onProjectSwitch(reload),
    bridge.plugins.onChanged(reload),
    pluginContributionStore.subscribe(({ pluginItems }, before) => {
      for (const { pluginId } of before.pluginItems) {
        if (!pluginItems.some((item) => item.pluginId === pluginId)) leavePanelOf(pluginId)
      }
    }),
  )
}

function reload(): void {
  void toolchainStore.getState().loadForProject(editorStore.getState().project?.path)
  void pluginContributionStore.getState().refresh()
}

/** The panel of a plugin that was switched off would stay, with controls that no longer work. */
function leavePanelOf(pluginId: string): void {
  if (uiStore.getState().leftPanelTab === `plugin:${pluginId}`) uiStore.setState({ leftPanelTab: 'files' })
}

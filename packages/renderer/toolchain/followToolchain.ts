/** Asks for the toolchain and the plugins' contributions at the start, with each project, and when plugins change. */
import { roreruzOZI } from '../bridge.ts'
import { editorStore, onProjectSwitch } from '../editor/editorStore.ts'
import { pluginContributionStore } from '../plugins/pluginContributionStore.ts'
import { toolchainStore } from './toolchainStore.ts'

export function followToolchain(): () => void {
  reload()
  const stopProjects = onProjectSwitch(reload)
  const stopPlugins = roreruzOZI.plugins.onChanged(reload)
  return () => {
    stopProjects()
    stopPlugins()
  }
}

function reload(): void {
  void toolchainStore.getState().loadForProject(editorStore.getState().project?.path)
  void pluginContributionStore.getState().refresh()
}

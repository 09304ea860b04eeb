/** The plugins' part in loading, making and opening a project. */
import type { ProjectPlugins } from '../../workspace/project/projectPlugins.ts'
import { claimedProjectType } from '../detection/projectMarkers.ts'
import { pluginManager } from '../plugins/manager.ts'
import { pluginTemplate } from '../plugins/pluginTemplate.ts'
import { activatePluginOfType, ensureProjectPluginsActive } from './activation.ts'

export const pluginsForProjects: ProjectPlugins = {
  activeTypes: () =>
    pluginManager
      .listActiveManifests()
      .flatMap(({ projectTypes }) => projectTypes ?? [])
      .map(({ id }) => id),
  claimedType: (folder) => claimedProjectType(folder, pluginManager.listActiveManifests()),
  template: pluginTemplate,
  activateForType: activatePluginOfType,
  activateForProject: (folder) => void ensureProjectPluginsActive(folder),
}

/** The plugins' part in loading, making and opening a project. */
import type { ProjectPlugins } from '../../workspace/project/projectPlugins.ts'
import { claimedProjectType } from '../detection/projectMarkers.ts'
import { activatePluginOfType, ensureProjectPluginsActive } from './activation.ts'
import { pluginManager } from './manager.ts'
import { pluginTemplate } from './pluginTemplate.ts'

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

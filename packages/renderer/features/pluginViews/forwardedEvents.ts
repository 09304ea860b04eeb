/** The events that a plugin's view may hear, by the names that its manifest lists. */
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { bridge, toolchainAPI } from '../../base/bridge.ts'
import { editorStore } from '../editor/editorStore.ts'

type Subscribe = (forward: (payload: unknown) => void) => () => void

/** What this plugin may hear: never another's toolchain or settings, and installs only if it is the Arduino plugin. */
export function eventSourcesFor(pluginId: string): Map<string, Subscribe> {
  const { toolchain } = toolchainAPI
  const ownOnly =
    (subscribe: (listener: (payload?: { pluginId?: string }) => void) => () => void): Subscribe =>
    (forward) =>
      subscribe((payload) => (payload?.pluginId ?? pluginId) === pluginId && forward(payload))

  const sources = new Map<string, Subscribe>([
    ['project:changed', followProject],
    ['toolchain:statusChanged', ownOnly(toolchain.onStatusChanged)],
    ['toolchain:installProgress', ownOnly(toolchain.onInstallProgress)],
    [`pluginSettings:${pluginId}:changed`, (forward) => bridge.plugins.onSettingsChanged(pluginId, forward)],
  ])
  if (pluginId === ARDUINO_PLUGIN_ID) {
    sources.set('core:installProgress', bridge.core.onInstallProgress)
    sources.set('lib:installProgress', bridge.library.onInstallProgress)
  }
  return sources
}

/** Another project has opened, or its folder has moved. The path is empty once it is closed. */
const followProject: Subscribe = (forward) =>
  editorStore.subscribe(({ project }, before) => {
    if (project?.path !== before.project?.path) forward({ projectPath: project?.path ?? '' })
  })

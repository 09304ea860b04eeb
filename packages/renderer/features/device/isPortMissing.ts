import { devicePanelOf, isPortSelector } from '@larkspan/core/plugins/devicePanelOf.ts'
import { bridge, toolchainAPI } from '../../base/bridge.ts'
import { toolchainStore } from '../toolchain/toolchainStore.ts'

/**
 * Whether the project's toolchain lists the ports of this machine without this one. That explains a failure, but
 * foretells none: some ports are in no list.
 */
export async function isPortMissing(port: string, projectPath?: string): Promise<boolean> {
  const pluginId = toolchainStore.getState().info?.pluginId
  if (!port || !pluginId) return false
  try {
    const panel = devicePanelOf(await bridge.plugins.getManifest(pluginId))
    const selector = panel?.selectors.find(isPortSelector)
    if (!selector) return false
    const listed = await toolchainAPI.devicePanel.listItems(selector.id, undefined, projectPath, pluginId)
    return listed.ok && !listed.items.some(({ value }) => value === port)
  } catch {
    // Who cannot list the ports says nothing about this one.
    return false
  }
}

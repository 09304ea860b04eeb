/** Which files a plugin's view may load: those below the `ui` folder of a plugin that is switched on. */
import { join, sep } from 'node:path'
import type { FindViewFile } from '@larkspan/shell/types.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { assertNoSymlinkEscape } from '@larkspan/system/pathGuard.ts'
import { pluginManager } from '../plugins/manager.ts'

const FORBIDDEN = { status: 403, reason: 'forbidden' }

export const findViewFile: FindViewFile = async (pluginId, path) => {
  const pluginFolder = pluginManager.getPluginDir(pluginId)
  if (!pluginFolder || !pluginManager.isActive(pluginId))
    return { status: 404, reason: 'plugin not found or inactive' }

  const file = join(pluginFolder, path)
  const viewsFolder = join(pluginFolder, 'ui', sep)
  if (!file.startsWith(viewsFolder) || file === viewsFolder) return FORBIDDEN
  try {
    assertNoSymlinkEscape(pluginFolder, file)
  } catch {
    return FORBIDDEN
  }
  return isFile(file) ? file : { status: 404, reason: 'not found' }
}

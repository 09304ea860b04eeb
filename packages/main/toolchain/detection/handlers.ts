/** The page's requests about toolchains: which one serves a project, and where a plugin's own is installed. */

import { isAbsolute } from 'node:path'
import { asFailure, errorText, type Result } from '@larkspan/core/result.ts'
import type { ToolchainInfo, ToolchainStatus } from '@larkspan/core/types/plugin-runtime.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { sendToPage } from '../../base/events.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { validateProjectPath } from '../../workspace/project/trust.ts'
import { pluginManager } from '../plugins/manager.ts'
import { detectToolchain, getToolchainStatus, setToolchainPath } from './detect.ts'
import { installToolchain } from './installToolchain.ts'
import { resolveActiveToolchainInfo } from './resolve.ts'
import { setProjectToolchain } from './setProjectToolchain.ts'

export const toolchainHandlers = {
  'toolchain:resolve': ({ projectPath }) => {
    const project = projectPath ? trusted(projectPath) : undefined
    return resolveActiveToolchainInfo(project?.ok ? project.path : undefined)
  },
  'toolchain:set': ({ projectPath, pluginId }) => bindProject(projectPath.trim(), pluginId.trim()),
  'toolchain:status': ({ pluginId }) => statusOf(pluginId, getToolchainStatus),
  'toolchain:detect': ({ pluginId }) => announced(pluginId, detectToolchain),
  'toolchain:setPath': ({ pluginId, dir = '' }) => announced(pluginId, (id) => setToolchainPath(id, dir)),
  'toolchain:install': ({ pluginId }) => installToolchain(pluginId),
} satisfies SomeHandlers

async function bindProject(path: string, pluginId: string): Promise<Result<{ info: ToolchainInfo }>> {
  if (!isAbsolute(path) || !isFolder(path)) return { ok: false, error: say('toolchain.badProject') }
  const project = trusted(path)
  if (!project.ok) return project
  if (!pluginManager.isActive(pluginId)) return { ok: false, error: say('toolchain.pluginUnavailable') }
  try {
    setProjectToolchain(project.path, pluginId)
  } catch (error) {
    console.warn('[Plugins] The project descriptor was not written:', errorText(error))
    return { ok: false, error: say('toolchain.saveFailed') }
  }
  return { ok: true, info: await resolveActiveToolchainInfo(project.path) }
}

function trusted(path: string): Result<{ path: string }> {
  try {
    return { ok: true, path: validateProjectPath(path) }
  } catch (error) {
    return asFailure(error)
  }
}

function statusOf(id: string, find: (id: string) => ToolchainStatus): Result<ToolchainStatus> {
  return pluginManager.getManifest(id)
    ? { ok: true, ...find(id) }
    : { ok: false, error: say('plugins.notInstalled', { id }) }
}

function announced(pluginId: string, find: (id: string) => ToolchainStatus): Result<ToolchainStatus> {
  return statusOf(pluginId, () => {
    const status = find(pluginId)
    sendToPage('toolchain:statusChanged', { pluginId, ...status })
    return status
  })
}

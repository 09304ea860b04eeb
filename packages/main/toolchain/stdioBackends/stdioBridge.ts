/** The stdio backends of the active plugins: each is started by its first request and serves one project at a time. */
import { resolve } from 'node:path'
import type { Fields } from '@larkspan/core/json/jsonFields.ts'
import type { BackendBlock, PluginBackend } from '@larkspan/core/types/plugin.ts'
import { say } from '../../base/say.ts'
import { getCurrentWorkspacePath } from '../../workspace/project/trust.ts'
import { expandBackendDef, findDependencyProgram } from '../backends/resolveBackendDef.ts'
import { pluginManager } from '../plugins/manager.ts'
import { StdioBackend } from './StdioBackend.ts'

const DEFAULT_TIMEOUT_MS = 15_000

/** By `<plugin id>:<backend id>`. */
const backends = new Map<string, StdioBackend>()

export const stdioBridge = {
  /** The backend's answer. Rejects with a message for the caller. */
  async invoke(pluginId: string, block: BackendBlock, params: Fields, projectPath: string): Promise<unknown> {
    const { protocol } = ensureBackend(pluginId, block.backendId || 'default', projectPath)
    return protocol.request(block.method, params, block.timeoutMs || DEFAULT_TIMEOUT_MS)
  },
  stopPlugin: (pluginId: string) => stopWhere((backend) => backend.pluginId === pluginId),
  stopProject: (projectPath: string) => stopWhere((backend) => backend.projectPath === projectPath),
  stopAll: () => stopWhere(() => true),
}

// An exit that skips the shutdown must leave none behind; the signal is sent before the first wait.
process.once('exit', stdioBridge.stopAll)

/** One step without a wait, so that requests which come together share one process. */
function ensureBackend(pluginId: string, backendId: string, projectPath: string): StdioBackend {
  const key = `${pluginId}:${backendId}`
  const current = backends.get(key)
  if (current?.isRunning && current.projectPath === projectPath) return current
  const started = new StdioBackend(
    pluginId,
    projectPath,
    resolveDeclaration(pluginId, backendId, projectPath),
  )
  backends.set(key, started)
  void current?.stop()
  return started
}

function resolveDeclaration(pluginId: string, backendId: string, projectPath: string): PluginBackend {
  const declared = pluginManager
    .getActiveManifest(pluginId)
    ?.backends?.find(({ id = 'default', type }) => id === backendId && type === 'stdio')
  if (!declared) throw new Error(say('stdio.undeclared', { pluginId, backendId }))
  const workspacePath = getCurrentWorkspacePath()
  const def = expandBackendDef(declared, pluginId, { workspacePath, projectPath, fqbn: '', port: '' })
  if (/\{(settings|config)\./.test(def.command)) {
    throw new Error(say('stdio.noToolchain'))
  }
  return {
    ...def,
    command: findDependencyProgram(def.command, pluginId) ?? def.command,
    cwd: resolve(workspacePath, def.cwd ?? ''),
  }
}

async function stopWhere(isMeant: (backend: StdioBackend) => boolean): Promise<void> {
  const meant = [...backends].filter(([, backend]) => isMeant(backend))
  for (const [key] of meant) backends.delete(key)
  await Promise.all(meant.map(([, backend]) => backend.stop()))
}

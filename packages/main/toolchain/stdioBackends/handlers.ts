/** The requests with which a plugin's view talks to its stdio backend. */
import { attempt } from '@larkspan/core/result.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { getCurrentProjectPath, getCurrentWorkspacePath } from '../../workspace/project/trust.ts'
import { pluginManager } from '../plugins/manager.ts'
import { stdioBridge } from './stdioBridge.ts'

export const stdioBackendHandlers = {
  'backend:invoke': ({ pluginId, params = {}, projectPath, ...block }) =>
    attempt(async () => {
      if (!pluginManager.isActive(pluginId)) throw new Error(say('pluginTools.pluginOff', { pluginId }))
      if (!/^[\w.-]*$/.test(block.backendId ?? '')) throw new Error(say('stdio.badId'))
      const project = projectPath || getCurrentProjectPath() || getCurrentWorkspacePath()
      return { data: await stdioBridge.invoke(pluginId, block, params, project) }
    }),

  'backend:stopStdio': async ({ projectPath = '' }) => {
    await stdioBridge.stopProject(projectPath)
    return { ok: true }
  },
} satisfies SomeHandlers

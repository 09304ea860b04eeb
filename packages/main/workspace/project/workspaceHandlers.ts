/** The workspace in use: the folder inside which the page may read and write. */

import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { attempt } from '@larkspan/core/result.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { getWorkspacePath } from '../../base/settings/store.ts'
import { answerQuestion } from '../consent/mayStart.ts'
import { readImageDataUrl } from './readImageDataUrl.ts'
import { refuseSharedFolder } from './sharedFolders.ts'
import { getCurrentWorkspacePath, setCurrentWorkspacePath, workspaceFor } from './trust.ts'

export const workspaceHandlers = {
  'workspace:getCurrent': getCurrentWorkspacePath,

  'workspace:setCurrent': (input) => {
    const path = input.path.trim()
    const folder = path && workspaceFor(path)
    if (!path || (folder && isFolder(folder))) setCurrentWorkspacePath(folder)
    else console.warn('[Workspace] setCurrent 拒绝非目录/不存在/越权路径:', path)
    return getCurrentWorkspacePath()
  },

  'workspace:create': (input) =>
    attempt(() => {
      const name = input.name.trim()
      if (!name) throw new Error(say('workspace.nameEmpty'))
      if (name === '.' || /[\\/]|\.\./.test(name)) throw new Error(say('workspace.badName'))
      const path = join(getWorkspacePath(), name)
      refuseSharedFolder(path)
      if (existsSync(path)) throw new Error(say('workspace.exists', { path }))
      mkdirSync(path, { recursive: true })
      setCurrentWorkspacePath(path)
      return { path }
    }),

  'workspace:answerPrograms': ({ id, isAllowed }) => answerQuestion(id, isAllowed),

  'image:readDataUrl': ({ path }) =>
    attempt(async () => ({ dataUrl: await readImageDataUrl(path, getCurrentWorkspacePath()) })),
} satisfies SomeHandlers

import { isFolder } from '@larkspan/system/lookAround.ts'
import { say } from '../../base/say.ts'
import { isGitServiceStopped } from '../gitService.ts'
import { inWorkspace } from '../trust.ts'

/** The folder whose checkpoints are meant: the project, else the workspace. Throws why it can have none. */
export function resolveSnapshotRoot(projectPath?: string): string {
  if (isGitServiceStopped()) throw new Error(say('git.checkpoint.disabled'))
  const dir = inWorkspace(projectPath)
  if (!isFolder(dir)) throw new Error(say('git.checkpoint.dirMissing', { dir }))
  return dir
}

import { errorText } from '@larkspan/core/result.ts'
import { isGitServiceStopped } from '../gitService.ts'
import { makeRunner } from '../run/makeRunner.ts'
import { headCommit, repoAt } from '../run/repoAt.ts'
import { withRepoLock } from '../run/repoQueue.ts'
import { readCheckpointIndex } from './checkpointStore.ts'
import { openShadow } from './openShadow.ts'
import { commitTree, snapshotTree } from './snapshot.ts'

export interface WorkspaceBase {
  commit: string
  /** The shadow repository, to which `git --git-dir=… worktree add --detach` adds the isolated copy. */
  gitDir: string
}

/**
 * A commit that holds the folder as it is now, uncommitted work included and ignored files left out. Never rejects:
 * there is none without git, outside a repository that has a commit, of an empty folder, or when the snapshot fails.
 */
export async function workspaceBaseFor(projectPath: string): Promise<WorkspaceBase | undefined> {
  const git = await makeRunner()
  if (!git.ok || isGitServiceStopped()) return undefined
  const project = repoAt(git.runner, projectPath)
  if (!(await project.ask('rev-parse', '--show-toplevel')) || !(await headCommit(project))) return undefined
  try {
    return await withRepoLock(projectPath, async () => {
      const shadow = await openShadow(git.runner, projectPath)
      const tree = (await snapshotTree(shadow))?.tree
      if (!tree) return undefined
      const [newest] = readCheckpointIndex(projectPath).records
      const commit =
        newest?.tree === tree
          ? newest.commit
          : await commitTree(shadow, tree, `base_${Date.now().toString(36)}`, 'scheduled-task isolation base')
      return { commit, gitDir: shadow.gitDir }
    })
  } catch (error) {
    console.warn('[checkpoint] No base for an isolated copy:', errorText(error))
    return undefined
  }
}

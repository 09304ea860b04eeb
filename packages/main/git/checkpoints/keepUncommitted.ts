import { join } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { pathOnDisk } from '@larkspan/system/pathGuard.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { entriesOf, failureLine } from '../gitOutput.ts'
import { lookSafely } from '../repo/lookSafely.ts'
import type { Repo } from '../run/repoAt.ts'
import { withRepoLock } from '../run/repoQueue.ts'
import { openShadow } from './openShadow.ts'
import { recordCheckpoint } from './recordCheckpoint.ts'
import { resolveSnapshotRoot } from './resolveSnapshotRoot.ts'
import { snapshotTree } from './snapshot.ts'

/** Takes a checkpoint before git throws away what is not committed. `lost` are the changed files that it does not hold. */
export async function keepUncommitted(repo: Repo, projectPath: string) {
  const look = await lookSafely(repo, ['diff', 'HEAD', '--name-only', '--diff-filter=d', '-z'])
  if (!look.ok) throw new Error(failureLine(look))
  const held = await takeCheckpoint(repo, projectPath).catch((error) => {
    console.warn('[checkpoint] None could be taken before an abort:', errorText(error))
    return undefined
  })
  const top = pathOnDisk(repo.root)
  const lost = [...new Set(entriesOf(look.stdout))].filter((path) => !held?.has(join(top, path)))
  return { lost, isKept: held !== undefined && lost.length === 0 }
}

async function takeCheckpoint({ runner }: Repo, projectPath: string): Promise<Set<string> | undefined> {
  const root = resolveSnapshotRoot(projectPath)
  return withRepoLock(root, async () => {
    const shadow = await openShadow(runner, root)
    const snapshot = await snapshotTree(shadow)
    if (!snapshot) return undefined
    const label = say('git.checkpoint.label.preAbort')
    await recordCheckpoint(shadow, snapshot, { kind: 'pre-restore', label })
    sendToPage('git:checkpoint:recorded')
    const { stdout } = await shadow.read(['ls-files', '-z'])
    return new Set(entriesOf(stdout).map((path) => join(pathOnDisk(root), path)))
  })
}

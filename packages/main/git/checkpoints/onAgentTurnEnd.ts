import { errorText } from '@larkspan/core/result.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { makeRunner } from '../run/makeRunner.ts'
import { withRepoLock } from '../run/repoQueue.ts'
import { openShadow } from './openShadow.ts'
import { recordCheckpoint } from './recordCheckpoint.ts'
import { resolveSnapshotRoot } from './resolveSnapshotRoot.ts'
import { snapshotTree } from './snapshot.ts'

export interface EndedTurn {
  projectPath: string | undefined
  sessionId: string
  userMessageId: string | undefined
  changedFiles: number
}

/** Takes a checkpoint if the turn has changed files. It works in the background, and its failures are logged. */
export function onAgentTurnEnd(turn: EndedTurn): void {
  if (!turn.changedFiles || !turn.projectPath) return
  takeCheckpoint(turn).catch((error) => console.warn('[checkpoint] 回合快照失败：', errorText(error)))
}

async function takeCheckpoint({ projectPath, sessionId, userMessageId, changedFiles }: EndedTurn) {
  const root = resolveSnapshotRoot(projectPath)
  // The lock is taken at once, so that a restore which follows the turn finds its checkpoint made.
  await withRepoLock(root, async () => {
    const git = await makeRunner()
    if (!git.ok) return
    const shadow = await openShadow(git.runner, root)
    const label = say('git.checkpoint.label.turn', { n: changedFiles })
    await recordCheckpoint(shadow, await snapshotTree(shadow), {
      kind: 'turn',
      label,
      sessionId,
      userMessageId,
    })
    sendToPage('git:checkpoint:recorded')
  })
}

import { say } from '../../base/say.ts'
import {
  addCheckpointRecord,
  type CheckpointRecord,
  newCheckpointId,
  readCheckpointIndex,
} from './checkpointStore.ts'
import type { Shadow } from './openShadow.ts'
import { commitTree, type TreeSnapshot } from './snapshot.ts'

type Occasion = Pick<CheckpointRecord, 'kind' | 'label' | 'sessionId' | 'userMessageId'>

/**
 * Keeps a snapshot as a checkpoint; when the newest one has the same state, answers that. The caller holds the
 * lock; failures are thrown. Commit, ref, index, old refs: in any other order a crash could leave a record
 * without its data.
 */
export async function recordCheckpoint(
  shadow: Shadow,
  { tree, fileCount, warning }: TreeSnapshot,
  { kind, label, sessionId, userMessageId }: Occasion,
): Promise<CheckpointRecord> {
  const index = readCheckpointIndex(shadow.root)
  if (index.loadFailed) throw new Error(say('git.checkpoint.dataLost'))
  const [newest] = index.records
  if (newest?.tree === tree) return newest

  const id = newCheckpointId()
  const body = Object.entries({
    kind,
    files: `${fileCount}`,
    session: sessionId,
    message: userMessageId,
    warning,
  })
    .flatMap(([word, value]) => (value ? `${word}=${value}` : []))
    .join(' ')
  const commit = await commitTree(shadow, tree, id, body)
  const named = await shadow.write(['update-ref', refOf(id), commit])
  if (!named.ok) throw new Error(say('git.checkpoint.refFailed'))

  const turn = sessionId && userMessageId ? { sessionId, userMessageId } : {}
  const record = { id, commit, tree, createdAt: Date.now(), kind, label, fileCount, ...turn, warning }
  // A ref that outlives its record does no harm.
  for (const old of addCheckpointRecord(shadow.root, index, record)) {
    await shadow.write(['update-ref', '-d', refOf(old.id)])
  }
  return record
}

const refOf = (id: string) => `refs/checkpoints/${id}`

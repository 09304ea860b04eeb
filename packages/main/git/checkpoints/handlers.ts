/** The page's requests about a project's checkpoints. */
import { attempt, errorText } from '@larkspan/core/result.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { isGitServiceStopped } from '../gitService.ts'
import { readCheckpointIndex, toRecordView } from './checkpointStore.ts'
import { resolveSnapshotRoot } from './resolveSnapshotRoot.ts'

const restoring = () => import('./restoreCheckpoint.ts')

export const checkpointHandlers = {
  'git:checkpoint:list': ({ projectPath }) => {
    try {
      const root = resolveSnapshotRoot(projectPath)
      return { ok: true, root, records: readCheckpointIndex(root).records.map(toRecordView) }
    } catch (error) {
      return { ok: false, reason: isGitServiceStopped() ? 'disabled' : 'error', detail: errorText(error) }
    }
  },

  'git:checkpoint:preview': ({ projectPath, id }) =>
    attempt(async () => ({
      preview: await (await restoring()).previewRestore(resolveSnapshotRoot(projectPath), id),
    })),

  'git:checkpoint:restore': ({ projectPath, id }) =>
    attempt(async () => ({
      result: await (await restoring()).restoreCheckpoint(resolveSnapshotRoot(projectPath), id),
    })),
} satisfies SomeHandlers

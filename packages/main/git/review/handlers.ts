/** The page's requests about what the agent's last turn changed. */
import { attempt } from '@larkspan/core/result.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { changeRepo } from '../answers.ts'

const reviewing = () => import('./review.ts')

export const reviewHandlers = {
  'git:review': ({ sessionId, dir }) =>
    attempt(async () => ({ review: await (await reviewing()).readReview(sessionId, dir) })),

  'git:reviewRejectHunk': ({ sessionId, filePath, relPath, keepIds }) =>
    attempt(async () => (await reviewing()).rejectHunks(sessionId, filePath, relPath, keepIds)),

  'git:applyAndStage': ({ sessionId, repoRoot, keepIds }) =>
    changeRepo(repoRoot, async (repo) => ({
      ok: true,
      result: await (await reviewing()).applyAndStage(repo, sessionId, keepIds),
    })),
} satisfies SomeHandlers

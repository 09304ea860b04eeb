/** The page's requests about one conflicted file. */
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { announceRewritten } from '../announceRewritten.ts'
import { changeRepo, inRepo, notifyOfSuccess } from '../answers.ts'
import { resolveRepoFile } from '../trust.ts'
import { readWorkingFile } from '../workingFile.ts'
import { aiMerge } from './aiMerge.ts'
import { resolveConflictFile } from './resolveConflictFile.ts'

export const conflictHandlers = {
  'git:conflict:read': ({ repoRoot, relPath }) =>
    inRepo(repoRoot, async (repo) => {
      const file = await readWorkingFile(resolveRepoFile(repo, relPath))
      if (file.kind === 'missing') throw new Error(say('git.conflict.missing'))
      if (file.kind === 'binary' && file.isTooLarge) throw new Error(say('git.conflict.tooLargeHere'))
      return { ok: true, content: file.kind === 'text' ? file.text : '', binary: file.kind === 'binary' }
    }),

  'git:conflict:aiMerge': ({ repoRoot, relPath, content, modelRef }) =>
    inRepo(repoRoot, (repo) => {
      resolveRepoFile(repo, relPath)
      return aiMerge(repo, content, modelRef)
    }),

  'git:conflict:resolve': ({ repoRoot, relPath, content, base }) =>
    changeRepo(repoRoot, async (repo) => {
      await resolveConflictFile(repo, relPath, content, base)
      await announceRewritten([resolveRepoFile(repo, relPath)])
      return notifyOfSuccess({ ok: true })
    }),
} satisfies SomeHandlers

import { hasConflictMarkers } from '@larkspan/core/git/conflictMarkers.ts'
import { errorText } from '@larkspan/core/result.ts'
import { say } from '../../base/say.ts'
import { writeFile } from '../../workspace/project/fileContent.ts'
import { failureText } from '../gitOutput.ts'
import { literalPath, type Repo } from '../run/repoAt.ts'
import { withRepoLock } from '../run/repoQueue.ts'
import { resolveRepoFile } from '../trust.ts'
import { readWorkingFile } from '../workingFile.ts'

/**
 * Writes a resolution and marks the file resolved. Throws, with the file untouched, when the resolution is empty or
 * still has markers, when the file is no longer in conflict, or when it no longer is the text `base`.
 */
export async function resolveConflictFile(
  repo: Repo,
  rel: string,
  content: string,
  base: string,
): Promise<void> {
  const path = resolveRepoFile(repo, rel)
  if (hasConflictMarkers(content, base)) throw new Error(say('git.conflict.markersLeft'))
  if (content.trim() === '') throw new Error(say('git.conflict.emptyResolved'))
  await withRepoLock(repo.root, async () => {
    if (!(await repo.ask('ls-files', '-u', '--', literalPath(rel)))) {
      throw new Error(say('git.conflict.notConflicted'))
    }
    await writeOver(path, content, base)
    const added = await repo.write(['add', '--', literalPath(rel)])
    if (!added.ok) throw new Error(say('git.conflict.addFailed', { detail: failureText(added) }))
  })
}

async function writeOver(path: string, content: string, base: string): Promise<void> {
  const onDisk = await readWorkingFile(path)
  if (onDisk.kind === 'missing') throw new Error(say('git.conflict.missing'))
  if (onDisk.kind === 'binary') throw new Error(say('git.conflict.binaryWrite'))
  if (onDisk.text === content) return
  if (onDisk.text !== base) throw new Error(say('git.conflict.stale'))
  try {
    writeFile(path, content)
  } catch (error) {
    throw new Error(say('git.conflict.writeFailed', { msg: errorText(error) }))
  }
}

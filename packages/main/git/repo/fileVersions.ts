/** One file as the last commit has it, and beside what is on the disk. */
import type { FileDiff, HeadFile } from '@larkspan/core/git/repository.ts'
import { decodeIfText } from '@larkspan/system/decodeText.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { isBinaryInNumstat } from '../gitOutput.ts'
import { literalPath, type Repo } from '../run/repoAt.ts'
import { OVERFLOWED } from '../run/spawnGit.ts'
import { resolveRepoFile } from '../trust.ts'
import { readWorkingFile, textOfBytes } from '../workingFile.ts'
import { lookSafely } from './lookSafely.ts'

type Decode = (bytes: Uint8Array) => string | undefined

const asTheEditorReads: Decode = (bytes) => decodeIfText(bytes)?.text

export async function readHeadFile(repo: Repo, rel: string, decode = asTheEditorReads): Promise<HeadFile> {
  const run = await repo.read(['cat-file', 'blob', `HEAD:${rel}`])
  const isTooLarge = run.code === OVERFLOWED
  const exists = run.ok || isTooLarge
  const content = run.ok ? decode(run.stdoutBytes) : undefined
  return { exists, content: content ?? '', binary: exists && content === undefined, isTooLarge }
}

export async function readFileDiff(repo: Repo, path: string): Promise<FileDiff> {
  const file = resolveRepoFile(repo, path)
  const submodule = isFolder(file) && (await readSubmoduleDiff(repo, path))
  if (submodule) return submodule
  const [working, head, numstat] = await Promise.all([
    readWorkingFile(file),
    readHeadFile(repo, path, textOfBytes),
    lookSafely(repo, ['diff', '--numstat', 'HEAD', '--', literalPath(path)]),
  ])
  const isKnownBinary = isBinaryInNumstat(numstat.stdout)
  const isTooLarge = head.isTooLarge || (working.kind === 'binary' && working.isTooLarge)
  return {
    path,
    binary: isKnownBinary || working.kind === 'binary' || head.binary,
    isTooLarge: isTooLarge && !isKnownBinary,
    beforeExists: head.exists,
    afterExists: working.kind !== 'missing',
    before: head.content,
    after: working.kind === 'text' ? working.text : '',
  }
}

/** Nothing for any other folder. */
async function readSubmoduleDiff(repo: Repo, path: string): Promise<FileDiff | undefined> {
  const { stdout } = await lookSafely(repo, ['diff', '--submodule=short', 'HEAD', '--', literalPath(path)])
  const [before = '', after = ''] = ['-', '+'].map(
    (sign) => stdout.match(RegExp(`^\\${sign}(Subproject commit .+)`, 'm'))?.[1],
  )
  const sides = { before, after, beforeExists: before !== '', afterExists: after !== '' }
  return before || after ? { path, binary: false, isTooLarge: false, ...sides } : undefined
}

/** Takes what the user has changed in a run's copy into its patch: the copy is deleted once the patch is applied. */
import { lstat } from 'node:fs/promises'
import { join } from 'node:path'
import type { PatchFile } from '@larkspan/core/unattended/runPatch.ts'
import { decodeIfText } from '@larkspan/system/decodeText.ts'
import { bytesOf, isFile, statOf } from '@larkspan/system/lookAround.ts'
import { staysWithin } from '@larkspan/system/pathGuard.ts'
import { entriesOf, failureText } from '../../git/gitOutput.ts'
import { lookSafely } from '../../git/repo/lookSafely.ts'
import { requireRunner } from '../../git/run/makeRunner.ts'
import { type Repo, repoAt } from '../../git/run/repoAt.ts'
import { wasCleanedBySystem } from './createIsolatedWorkspace.ts'
import { isExcludedPath, walkIncluded } from './filteredCopy.ts'

export interface RunCopy {
  dir: string
  /** The folder of which it is a copy. */
  realDir: string
  startedAt: number
  /** What was changed in it earlier is among the entries, or has been applied. */
  knownUntil: number
}

/** The entries as the copy has them now, then the other files changed there since. */
export async function refreshPatchFromWorktree(
  files: readonly PatchFile[],
  copy: RunCopy,
): Promise<PatchFile[]> {
  const isCleaned = wasCleanedBySystem(copy.dir)
  const textInCopy = async (path: string) => {
    const text = await textIn(copy.dir, path)
    return text === null && isCleaned ? undefined : text
  }
  const refreshed: PatchFile[] = []
  for (const file of files) {
    const after = await textInCopy(file.path)
    if (after === undefined) refreshed.push(file)
    else if (after !== null || file.before !== null) refreshed.push({ ...file, after })
  }

  const worktree = await readWorktree(copy.dir)
  const known = new Set(files.map(({ path }) => path))
  for await (const path of worktree?.changed ?? allFiles(copy.dir)) {
    if (known.has(path) || isExcludedPath(path)) continue
    const stat = await lstat(join(copy.dir, path)).catch(() => undefined)
    // Not `mtimeMs`: a file that is moved keeps that.
    if (stat && stat.ctimeMs < copy.knownUntil) continue
    const [after, real] = [await textInCopy(path), await textIn(copy.realDir, path)]
    // No patch can carry it. Listed, it keeps the copy from going before the user has taken it out.
    if (after === undefined && stat?.isFile())
      refreshed.push({ path, before: null, after: '', kind: 'binary' })
    if (after === undefined || after === real) continue
    const before = worktree ? await committedText(worktree.repo, path) : unchangedText(copy, path, real)
    if (before !== undefined && before !== after) refreshed.push({ path, before, after, kind: 'file' })
  }
  return refreshed
}

/** Null for a file that is not there; nothing for a link and for all else that is no text. */
async function textIn(folder: string, path: string): Promise<string | null | undefined> {
  const file = join(folder, path)
  if (!staysWithin(folder, file)) return undefined
  const stat = await lstat(file).catch(() => undefined)
  if (!stat) return null
  return stat.isFile() ? asText(bytesOf(file)) : undefined
}

const asText = (bytes?: Uint8Array) => bytes && decodeIfText(bytes)?.text

/** Nothing for a plain copy. A worktree whose repository is gone passes for one, so its patch can still be applied. */
async function readWorktree(dir: string): Promise<{ repo: Repo; changed: string[] } | undefined> {
  if (!isFile(join(dir, '.git'))) return undefined
  const repo = repoAt(await requireRunner(), dir)
  const status = await lookSafely(repo, [
    'status',
    '--porcelain',
    '-z',
    '--untracked-files=all',
    '--no-renames',
  ])
  if (status.ok) return { repo, changed: entriesOf(status.stdout).map((line) => line.slice('XY '.length)) }
  console.warn('[isolation] git cannot read a copy:', failureText(status))
  return undefined
}

async function* allFiles(folder: string): AsyncGenerator<string> {
  for await (const [path, entry] of walkIncluded(folder)) if (entry.isFile()) yield path
}

async function committedText(repo: Repo, path: string): Promise<string | null | undefined> {
  const blob = await repo.read(['cat-file', 'blob', `HEAD:${path}`])
  return blob.ok ? asText(blob.stdoutBytes) : null
}

/** A plain copy keeps no base. With null in its place, a real file that is newer than the run is never overwritten. */
function unchangedText({ realDir, startedAt }: RunCopy, path: string, real: string | null | undefined) {
  return (statOf(join(realDir, path))?.mtimeMs ?? 0) < startedAt ? real : null
}

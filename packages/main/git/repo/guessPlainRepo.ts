import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { statOf, textOf } from '@larkspan/system/lookAround.ts'
import { pathOnDisk } from '@larkspan/system/pathGuard.ts'
import type { GitRunner } from '../run/makeRunner.ts'
import { type Repo, repoAt } from '../run/repoAt.ts'
import { leadsLfsAway } from './lookSafely.ts'

const MAX_CONFIG_BYTES = 256 * 1024
/** A filter, what one may start, a further file that could name one, or a working tree elsewhere. */
const NOT_PLAIN = /\[\s*(?:filter|lfs|include)|worktree/i

/**
 * The repository around a folder, found without starting git, if it is of the usual kind: the user's own, with a
 * `.git` folder whose configuration names no filter. Its runs are tied to that `.git`, so they read no other
 * configuration and are safe even where git itself would choose another repository.
 */
export function guessPlainRepo(runner: GitRunner, dir: string): { repo: Repo; gitDir: string } | undefined {
  for (let root = pathOnDisk(dir); dirname(root) !== root; root = dirname(root)) {
    const gitDir = join(root, '.git')
    if (!existsSync(gitDir)) continue
    if (!isPlain(gitDir)) return undefined
    return { repo: repoAt(runner, root, [`--git-dir=${gitDir}`, `--work-tree=${root}`]), gitDir }
  }
  return undefined
}

function isPlain(gitDir: string): boolean {
  // git does not check the owner of a repository that it is given.
  const isOwn = statOf(gitDir)?.uid === (process.getuid?.() ?? 0)
  if (!isOwn || existsSync(join(gitDir, 'commondir')) || leadsLfsAway(gitDir)) return false
  const config = textOf(join(gitDir, 'config'), MAX_CONFIG_BYTES)
  return config !== undefined && !NOT_PLAIN.test(config)
}

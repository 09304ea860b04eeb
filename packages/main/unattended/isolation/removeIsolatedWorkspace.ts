/** Removing isolated copies, also those of an earlier process. Nothing here rejects: what stays goes at a later start. */
import { existsSync } from 'node:fs'
import { lstat, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { isOrphan } from '@larkspan/system/tempFolders.ts'
import { makeRunner } from '../../git/run/makeRunner.ts'
import { repoAt } from '../../git/run/repoAt.ts'

export const COPY_KIND = 'pelorand-sched'
const STALE_AGE_MS = 30 * 60_000

/** A path that comes from a stored record is neither deleted nor trusted unless it passes this. */
export const isIsolatedWorkspace = (dir: string): boolean =>
  basename(dirname(resolve(dir))).startsWith(`${COPY_KIND}-`)

export async function removeIsolatedWorkspace(dir: string): Promise<void> {
  if (isIsolatedWorkspace(dir)) await removeTemporaryFolder(dirname(resolve(dir)))
}

interface CleanupOptions {
  /** Copies that are still needed. */
  protect?: readonly string[]
  root?: string
  now?: number
}

/** Removes what killed processes have left, and answers how many. */
export async function cleanupStaleIsolatedWorkspaces(options: CleanupOptions = {}): Promise<number> {
  const { protect = [], root = tmpdir(), now = Date.now() } = options
  // By name: the temporary folder has more than one path on some systems.
  const needed = new Set(protect.map((dir) => basename(dirname(dir))))
  let removed = 0
  for (const name of await readdir(root).catch(() => [])) {
    if (!name.startsWith(`${COPY_KIND}-`) || needed.has(name)) continue
    const stat = await lstat(join(root, name)).catch(() => undefined)
    if (!stat?.isDirectory() || stat.uid !== (process.getuid?.() ?? stat.uid)) continue
    // Another data folder's copy may still be in use.
    const isStale = now - stat.mtimeMs >= STALE_AGE_MS || (await isOrphan(join(root, name)))
    if (isStale && (await removeTemporaryFolder(join(root, name)))) removed++
  }
  if (removed > 0)
    console.warn(`[isolation] 已清理 ${removed} 个上次遗留的隔离工作区副本（进程被杀时 dispose 不会执行）`)
  return removed
}

async function removeTemporaryFolder(folder: string): Promise<boolean> {
  try {
    for (const name of await readdir(folder).catch(() => [])) await unregisterWorktree(join(folder, name))
    await rm(folder, { recursive: true, force: true, maxRetries: 2 })
    return true
  } catch (error) {
    console.warn('[isolation] A copy could not be removed:', errorText(error))
    return false
  }
}

async function unregisterWorktree(dir: string): Promise<void> {
  if (!existsSync(join(dir, '.git'))) return
  const git = await makeRunner()
  if (!git.ok) return
  const gitDir = await repoAt(git.runner, dir).ask('rev-parse', '--git-common-dir')
  if (!gitDir) return
  const owner = repoAt(git.runner, dirname(dir), [`--git-dir=${resolve(dir, gitDir)}`])
  await owner.read(['worktree', 'remove', '--force', dir])
}

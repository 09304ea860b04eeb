/** A copy of a folder in which a run may write as it likes. */
import { existsSync } from 'node:fs'
import { realpath, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { cutText } from '@larkspan/core/text/cutText.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { makeTempFolder } from '@larkspan/system/tempFolders.ts'
import { say } from '../../base/say.ts'
import type { WorkspaceBase } from '../../git/checkpoints/workspaceBaseFor.ts'
import { programsNamed } from '../../git/repo/programsNamed.ts'
import { makeRunner } from '../../git/run/makeRunner.ts'
import { headCommit, type Repo, repoAt } from '../../git/run/repoAt.ts'
import { mayStartUnattended } from '../../workspace/consent/mayStart.ts'
import { filteredCopy, inMegabytes } from './filteredCopy.ts'
import { COPY_KIND, removeIsolatedWorkspace } from './removeIsolatedWorkspace.ts'

const MAX_REASON_CHARS = 120
/** An empty file beside the copy. It is older than all in it and never read, so a cleaning by age takes it first. */
const WITNESS_NAME = '.untouched'

export interface IsolatedWorkspace {
  dir: string
  kind: 'worktree' | 'copy'
  /** Tells the user what the copy held. */
  note: string
  /** Never rejects. */
  dispose(): Promise<void>
}

export interface IsolationOptions {
  /** The folder as it is now, from `workspaceBaseFor`. Without it a repository is copied as of its last commit. */
  base?: WorkspaceBase
  log?(line: string): void
  signal?: AbortSignal
}

type Copy = Pick<IsolatedWorkspace, 'kind' | 'note'>

/** Throws when the folder is gone, too large or unreadable, and on a cancel; nothing is left behind then. */
export async function createIsolatedWorkspace(
  workspacePath: string,
  options: IsolationOptions = {},
): Promise<IsolatedWorkspace> {
  if (!workspacePath || !isFolder(workspacePath))
    throw new Error(say('isolation.noWorkspace', { path: workspacePath }))
  const source = resolve(workspacePath)
  const parent = await realpath(await makeTempFolder(COPY_KIND))
  try {
    await writeFile(join(parent, WITNESS_NAME), '')
    // A sketch compiles only in a folder of its own name. A whole drive has none.
    const dir = join(parent, basename(source) || 'copy')
    const copy = (await asWorktree(source, dir, options)) ?? (await asPlainCopy(source, dir, options))
    return { dir, ...copy, dispose: () => removeIsolatedWorkspace(dir) }
  } catch (error) {
    await rm(parent, { recursive: true, force: true })
    throw error
  }
}

/** Systems clear old files out of their temporary folder. What is missing in a copy then was not deleted by the user. */
export const wasCleanedBySystem = (dir: string): boolean => !existsSync(join(dirname(dir), WITNESS_NAME))

async function asWorktree(
  source: string,
  dir: string,
  { base, log }: IsolationOptions,
): Promise<Copy | undefined> {
  const git = await makeRunner()
  if (!git.ok) return undefined

  if (base) {
    const shadow = repoAt(git.runner, dirname(dir), [`--git-dir=${base.gitDir}`])
    // Only in our own repository: in the user's it would drop their worktrees on a drive that is not mounted.
    await shadow.read(['worktree', 'prune'])
    const failure = await addWorktree(shadow, dir, base.commit)
    if (failure === undefined) {
      log?.(`隔离工作区：来自检查点的 git worktree @ ${dir}`)
      return { kind: 'worktree', note: say('isolation.note.current') }
    }
    log?.(`检查点 worktree 创建失败（${failure}）→ 退化到上次提交`)
  }

  const repo = repoAt(git.runner, source)
  if (!existsSync(join(source, '.git')) || !(await headCommit(repo))) return undefined
  // Here git obeys the folder's own configuration: in the checkout, and in each command of the run.
  const programs = await programsNamed(repo).catch(() => undefined)
  if (!programs || !mayStartUnattended({ by: 'git', folder: source, programs })) return undefined
  const failure = await addWorktree(repo, dir, 'HEAD')
  if (failure === undefined) {
    log?.(`隔离工作区：git worktree @ ${dir}`)
    return { kind: 'worktree', note: say('isolation.note.lastCommit') }
  }
  log?.(`worktree 创建失败（${failure}）→ 退化为复制隔离`)
  return undefined
}

/** Answers why it failed. As a `read`, it runs none of the repository's hooks. */
async function addWorktree(repo: Repo, dir: string, commit: string): Promise<string | undefined> {
  const run = await repo.read(['worktree', 'add', '--detach', dir, commit], {
    // git-lfs would download big files, from where and through what program the repository says.
    extraEnv: { GIT_LFS_SKIP_SMUDGE: '1' },
  })
  if (run.ok) return undefined
  await rm(dir, { recursive: true, force: true })
  return cutText(run.stderr.trim(), MAX_REASON_CHARS)
}

async function asPlainCopy(source: string, dir: string, { log, signal }: IsolationOptions): Promise<Copy> {
  const { files, bytes } = await filteredCopy(source, dir, signal)
  log?.(`隔离工作区：复制 @ ${dir}（${files} 个文件 / ${inMegabytes(bytes)}MB）`)
  return { kind: 'copy', note: say('isolation.note.copy') }
}

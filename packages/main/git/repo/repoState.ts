/** Which repository a folder belongs to, what has changed in it, and where its branch stands. */
import { join, parse, resolve } from 'node:path'
import type { BranchState } from '@larkspan/core/git/remote.ts'
import type { GitQuery, GitQueryFailure, RepoView } from '@larkspan/core/git/repository.ts'
import { parseStatusV2 } from '@larkspan/core/git/status.ts'
import { splitLines } from '@larkspan/core/text/splitLines.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { say } from '../../base/say.ts'
import { getCurrentWorkspacePath } from '../../workspace/project/trust.ts'
import { failureText } from '../gitOutput.ts'
import { samePath } from '../paths.ts'
import type { GitRunner } from '../run/makeRunner.ts'
import { type Repo, repoAt } from '../run/repoAt.ts'
import type { GitRunResult } from '../run/runGit.ts'
import { isInWorkspace } from '../trust.ts'
import { mendExclude } from './excludeOutput.ts'
import { followRepo } from './followRepo.ts'
import { guessPlainRepo } from './guessPlainRepo.ts'
import { belongsTo, type Look, lookSafely, lookWithout } from './lookSafely.ts'
import { pendingOpIn } from './pendingOp.ts'

const STATUS: Look = ['status', '--porcelain=v2', '-z', '--branch', '--untracked-files=all']

export async function findRepo(
  runner: GitRunner,
  dir: string,
): Promise<GitQuery<{ repo: Repo; gitDir: string }>> {
  const run = await runner.run(['rev-parse', '--show-toplevel', '--git-dir'], { cwd: dir })
  const [root, gitDir] = splitLines(run.stdout)
  if (!run.ok || !root || !gitDir) return failureOf(run)
  return { ok: true, repo: repoAt(runner, root), gitDir: resolve(dir, gitDir) }
}

/**
 * Asked for after every save, so the status of a usual repository starts at once, while git confirms which it is. From
 * then on the page hears when that repository moves.
 */
export async function readRepoView(runner: GitRunner, projectDir: string): Promise<GitQuery<RepoView>> {
  const guess = guessPlainRepo(runner, projectDir)
  const earlyStatus = guess && lookWithout([], guess.repo, STATUS)
  const found = await findRepo(runner, projectDir)
  followRepo(found.ok ? found.gitDir : '')
  if (!found.ok) return found
  const { repo, gitDir } = found
  const { root } = repo
  if (resolve(root) === parse(resolve(root)).root) {
    return { ok: false, reason: 'error', detail: say('git.status.driveRoot', { root }) }
  }
  const isUsual = isFile(join(root, '.git')) || samePath(join(root, '.git'), gitDir)
  if (!isUsual && !(await belongsTo(gitDir, repo)))
    return { ok: false, reason: 'error', detail: say('git.status.filesElsewhere', { root }) }
  const isMended = mendExclude(root, gitDir)
  const isConfirmed =
    earlyStatus && !isMended && samePath(guess.gitDir, gitDir) && samePath(guess.repo.root, root)
  const run = await (isConfirmed ? earlyStatus : lookSafely(repo, STATUS))
  if (!run.ok) return failureOf(run)
  return {
    ok: true,
    repoRoot: root,
    status: parseStatusV2(run.stdout),
    pendingOp: pendingOpIn(gitDir),
    projectDir,
    projectIsRepoRoot: samePath(projectDir, root),
    workspaceRoot: getCurrentWorkspacePath(),
    outsideWorkspace: !isInWorkspace(root),
  }
}

export async function readBranchState(repo: Repo): Promise<GitQuery<BranchState>> {
  const [head, upstream, counts] = await Promise.all([
    repo.read(['symbolic-ref', '-q', 'HEAD']),
    repo.ask('rev-parse', '--abbrev-ref', '--symbolic-full-name', '@{upstream}'),
    repo.ask('rev-list', '--left-right', '--count', '@{upstream}...HEAD'),
  ])
  const isDetached = head.code === 1
  if (!head.ok && !isDetached) return failureOf(head)
  const [behind = 0, ahead = 0] = counts?.split(/\s+/).map(Number) ?? []
  const branch = head.stdout.trim().replace(/^refs\/heads\//, '') || null
  return { ok: true, branch, upstream, ahead, behind }
}

/** git also refuses the repository of another user; its own words then name the command that helps. */
function failureOf(run: GitRunResult): GitQueryFailure {
  if (run.notARepo) return { ok: false, reason: 'not-a-repo', detail: say('git.status.notARepo') }
  const detail = failureText(run, say('git.status.failed', { code: run.code }), 500)
  return { ok: false, reason: 'error', detail }
}

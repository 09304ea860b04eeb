/** A merge, rebase or the like that has stopped halfway: found by git's marker files, and led to its end. */
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { PendingGitOp } from '@larkspan/core/git/repository.ts'
import type { Result } from '@larkspan/core/result.ts'
import { textOf } from '@larkspan/system/lookAround.ts'
import { say } from '../../base/say.ts'
import { bothStreams, failureLine, NO_CHANGES, STILL_UNMERGED, stashNotice } from '../gitOutput.ts'
import { headCommit, type Repo } from '../run/repoAt.ts'
import { withRepoLock } from '../run/repoQueue.ts'
import type { GitRunResult } from '../run/runGit.ts'

const FINISH_TIMEOUT_MS = 120_000
const NO_EDITOR = { GIT_EDITOR: 'true', GIT_SEQUENCE_EDITOR: 'true' }

/** The first marker that exists wins. `git am` shares its folder with one kind of rebase. */
const PENDING_OP_MARKS = [
  { marker: 'MERGE_HEAD', kind: 'merge', texts: 'merge' },
  { marker: 'rebase-merge', kind: 'rebase', texts: 'rebase' },
  { marker: 'rebase-apply/rebasing', kind: 'rebase', texts: 'apply' },
  { marker: 'rebase-apply', kind: 'am', texts: 'am' },
  { marker: 'CHERRY_PICK_HEAD', kind: 'cherry-pick', texts: 'cherryPick' },
  { marker: 'REVERT_HEAD', kind: 'revert', texts: 'revert' },
  { marker: 'BISECT_LOG', kind: 'bisect', texts: 'bisect' },
] as const

/** Never rejects: a folder that is no repository has none. */
export async function detectPendingOp(repo: Repo): Promise<PendingGitOp | null> {
  const gitDir = await gitDirOf(repo)
  return gitDir ? pendingOpIn(gitDir) : null
}

export function pendingOpIn(gitDir: string): PendingGitOp | null {
  const mark = PENDING_OP_MARKS.find(({ marker }) => existsSync(join(gitDir, marker)))
  if (!mark) return null
  const { kind, texts } = mark
  return {
    kind,
    label: say(`git.op.${texts}.label`),
    swapped: kind === 'rebase',
    canContinue: texts !== 'bisect',
    continueLabel: texts === 'bisect' ? '' : say(`git.op.${texts}.continue`),
    abortLabel: say(`git.op.${texts}.abort`),
  }
}

export function finishOp(repo: Repo, action: 'continue' | 'abort'): Promise<Result<{ summary: string }>> {
  return withRepoLock(repo.root, async () => {
    const op = await detectPendingOp(repo)
    if (!op) return { ok: false, error: say('git.op.noPending') }
    if (action === 'continue' && !op.canContinue) return { ok: false, error: say('git.op.bisectNoContinue') }
    const progressBefore = await progressOf(repo)
    const args = op.kind === 'bisect' ? ['bisect', 'reset'] : [op.kind, `--${action}`]
    const run = await repo.write(args, { extraEnv: NO_EDITOR, timeoutMs: FINISH_TIMEOUT_MS })
    const left = await detectPendingOp(repo)

    if (action === 'abort') {
      // A merge may have been a step of a rebase, which goes on.
      return run.ok
        ? { ok: true, summary: left?.label ?? stashNotice(run) ?? say('git.op.aborted') }
        : { ok: false, error: failureLine(run) }
    }
    // git exits with a failure when it has done this step and meets the next conflict.
    if (left && (run.ok || (await progressOf(repo)) !== progressBefore)) {
      return { ok: true, summary: say('git.op.continuedBut', { label: left.label }) }
    }
    return run.ok
      ? { ok: true, summary: stashNotice(run) ?? say('git.op.continued') }
      : { ok: false, error: explainContinueFailure(run) }
  })
}

function explainContinueFailure(run: GitRunResult): string {
  if (STILL_UNMERGED.test(bothStreams(run))) return say('git.op.continueUnresolved')
  return NO_CHANGES.test(bothStreams(run)) ? say('git.op.continueNoChanges') : failureLine(run)
}

/** Changes whenever the operation moves on: HEAD, and the number of the step. */
async function progressOf(repo: Repo): Promise<string> {
  const [gitDir, head] = await Promise.all([gitDirOf(repo), headCommit(repo)])
  const steps = ['rebase-merge/msgnum', 'rebase-apply/next'].map(
    (file) => gitDir && textOf(join(gitDir, file)),
  )
  return [head, ...steps].join()
}

async function gitDirOf(repo: Repo): Promise<string | null> {
  const gitDir = await repo.ask('rev-parse', '--git-dir')
  return gitDir && resolve(repo.root, gitDir)
}

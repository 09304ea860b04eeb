/** Fetch, pull and push. */
import type { BranchState, PullResult, PushResult, RemoteStatus } from '@larkspan/core/git/remote.ts'
import type { Result } from '@larkspan/core/result.ts'
import { say } from '../../base/say.ts'
import {
  AUTH_FAILURE,
  bothStreams,
  classifyPushFailure,
  failureLine,
  firstLine,
  NOTHING_TO_PUSH,
  stashNotice,
} from '../gitOutput.ts'
import { detectPendingOp } from '../repo/pendingOp.ts'
import type { Repo } from '../run/repoAt.ts'
import { withRepoLock } from '../run/repoQueue.ts'
import type { GitRunResult } from '../run/runGit.ts'
import { readRemoteStatus } from './remoteLink.ts'
import { runOnRemote } from './runOnRemote.ts'

/** Their remotes and settings are others, which nobody has looked at. A push keeps to what the user has set. */
const NO_SUBMODULES = '--no-recurse-submodules'

export async function fetchRemote(repo: Repo): Promise<Result> {
  const run = await runLocked(repo, ['fetch', '--prune', NO_SUBMODULES])
  return run.ok ? { ok: true } : failureWithAuthHint(run)
}

export async function pullRebase(repo: Repo): Promise<PullResult> {
  const unfinished = await detectPendingOp(repo)
  if (unfinished) return { ok: false, error: say('git.err.pullDuringOp', { label: unfinished.label }) }
  const state = await readRemoteStatus(repo)
  const way = (await hasOwnMerge(repo, state.ok && state.upstream)) ? await mergeOptions(repo) : ['--rebase']
  const run = await runLocked(repo, ['pull', NO_SUBMODULES, ...way, ...(state.ok ? namesakeOf(state) : [])])
  if (run.ok) return { ok: true, summary: stashNotice(run) ?? firstLine(run.stdout) ?? say('git.pull.done') }
  const stopped = await detectPendingOp(repo)
  if (!stopped) return failureWithAuthHint(run)
  const { label, continueLabel } = stopped
  return { ok: false, error: say('git.err.pullConflict', { label, continueLabel }), conflict: true }
}

/** Like a rebase, it also joins a remote that began on its own, and puts uncommitted changes aside where the user wants that. */
async function mergeOptions(repo: Repo): Promise<string[]> {
  const putsAside = await repo.ask('config', '--type=bool', 'rebase.autoStash')
  const aside = putsAside === 'true' && repo.runner.isAtLeast(2, 27) ? ['--autostash'] : []
  return ['--no-rebase', '--ff', '--no-edit', '--allow-unrelated-histories', ...aside]
}

/** A rebase would take apart the merges that are not pushed yet, and lose what was changed in them by hand. */
const hasOwnMerge = (repo: Repo, upstream: string | false | null) =>
  repo.ask('rev-list', '-1', '--merges', 'HEAD', ...(upstream ? ['^@{upstream}'] : ['--not', '--remotes']))

/** The first push of a branch gives it its upstream. */
export async function pushBranch(repo: Repo): Promise<PushResult> {
  const state = await readRemoteStatus(repo)
  if (!state.ok) return { ok: false, kind: 'error', error: say('git.err.statusRead') }
  if (!state.branch) return { ok: false, kind: 'detached', error: say('git.push.detached') }
  const run = await runLocked(repo, ['push', ...(state.upstream ? [] : ['-u']), ...namesakeOf(state)])
  if (!run.ok) return { ok: false, kind: classifyPushFailure(run.stderr), error: failureLine(run) }
  const summary = firstLine(run.stderr) ?? say('git.push.done')
  return { ok: true, summary, nothingToPush: NOTHING_TO_PUSH.test(bothStreams(run)) }
}

/** Until a branch has an upstream, it goes with the remote's branch of the same name. */
const namesakeOf = ({ branch, upstream, remote }: BranchState & { remote: RemoteStatus }): string[] =>
  upstream || !branch ? [] : ['--', remote.name ?? 'origin', `refs/heads/${branch}`]

const runLocked = (repo: Repo, args: string[]) => withRepoLock(repo.root, () => runOnRemote(repo, args))

function failureWithAuthHint(run: GitRunResult): { ok: false; error: string } {
  const hint = AUTH_FAILURE.test(run.stderr) ? `\n${say('git.remote.error.auth')}` : ''
  return { ok: false, error: failureLine(run) + hint }
}

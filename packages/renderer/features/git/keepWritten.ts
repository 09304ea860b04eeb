/** The commit message and the pull request that are being written wait for their project to come back. */
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { inPauses } from '../../base/kit/inPauses.ts'
import { gitDraftOf } from '../editor/keptTexts.ts'
import { samePath } from '../editor/paths.ts'
import { type GitState, gitStore, whileInThisFolder } from './gitStore.ts'

type Written = Pick<GitState, 'commitMessage' | 'pullRequest'>

/** With changes that have no copy yet. */
let changed: GitState | undefined

export function followWritten(): () => void {
  const keepInPause = inPauses(keepWritten)
  return gitStore.subscribe((now, before) => {
    if (now.queryDir !== before.queryDir) return void keepWritten()
    if (now.commitMessage === before.commitMessage && now.pullRequest === before.pullRequest) return
    changed = now
    keepInPause(isWritten(now) ? undefined : 0)
  })
}

/** Never rejects. */
export async function keepWritten(): Promise<void> {
  const state = changed
  changed = undefined
  if (state) await keep(state).catch(ignoreFailure)
}

/** For the folder that has just been switched to. Never rejects. */
export async function takeBackWritten(): Promise<void> {
  const update = whileInThisFolder()
  const { queryDir } = gitStore.getState()
  if (!queryDir) return
  const found = await bridge.unsaved.find(queryDir).catch(ignoreFailure)
  const copy = found?.find(({ path }) => samePath(path, gitDraftOf(queryDir)))
  if (copy && !isWritten(gitStore.getState())) update(JSON.parse(copy.content) as Written)
}

function keep({ queryDir, commitMessage, pullRequest }: GitState): Promise<void> {
  const path = gitDraftOf(queryDir)
  if (!isWritten({ commitMessage, pullRequest })) return bridge.unsaved.forget(path)
  return bridge.unsaved.keep({ path, content: JSON.stringify({ commitMessage, pullRequest }) })
}

const isWritten = ({ commitMessage, pullRequest }: Written): boolean =>
  Boolean(commitMessage || pullRequest.title || pullRequest.body)

/** The commit message and the pull request that are being written wait for their project to come back. */
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { inPauses } from '../../base/kit/inPauses.ts'
import { gitDraftOf } from '../editor/keptTexts.ts'
import { samePath } from '../editor/paths.ts'
import { type GitState, gitStore, whileInThisFolder } from './gitStore.ts'

type Written = Pick<GitState, 'commitMessage' | 'generatedMessage' | 'pullRequest'>

/** The copies that this page has made, by their folders. */
const kept = new Map<string, Written>()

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

/** For a commit that has gone through after its project had left the screen. Never rejects. */
export async function forgetCommitted(queryDir: string, commitMessage: string): Promise<void> {
  const written = kept.get(queryDir)
  if (written?.commitMessage === commitMessage)
    await keep({ ...written, queryDir, commitMessage: '' }).catch(ignoreFailure)
}

function keep({
  queryDir,
  commitMessage,
  generatedMessage,
  pullRequest,
}: Written & Pick<GitState, 'queryDir'>): Promise<void> {
  const path = gitDraftOf(queryDir)
  const written = { commitMessage, generatedMessage, pullRequest }
  kept.set(queryDir, written)
  return isWritten(written)
    ? bridge.unsaved.keep({ path, content: JSON.stringify(written) })
    : bridge.unsaved.forget(path)
}

const isWritten = ({ commitMessage, pullRequest }: Written): boolean =>
  Boolean(commitMessage || pullRequest.title || pullRequest.body)

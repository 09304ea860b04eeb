/** What talks to the remote or its host, one at a time. Every outcome becomes the notice under the remote's buttons. */
import type { PushFailureKind } from '@larkspan/core/git/remote.ts'
import type { RepoView } from '@larkspan/core/git/repository.ts'
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { errorText, type Result } from '@larkspan/core/result.ts'
import { bridge } from '../../../base/bridge.ts'
import { t } from '../../../base/i18n/text.ts'
import { askToConfirm, askWhich } from '../../../base/kit/askToConfirm.ts'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { showToast } from '../../../base/kit/showToast.ts'
import { baseName } from '../../editor/paths.ts'
import { answerOf, atRemotes, type GitState, gitStore, whileInThisFolder } from '../gitStore.ts'
import { refresh, refreshRemote } from '../refresh.ts'

type Notice = GitState['remoteNotice']

const PUSH_HINTS: Partial<Record<PushFailureKind, AppTextKey>> = {
  'non-fast-forward': 'git.remote.error.nonFastForward',
  auth: 'git.remote.error.auth',
  'no-remote': 'git.remote.error.noRemote',
  'no-upstream': 'git.remote.error.noUpstream',
  detached: 'git.remote.error.detached',
  rejected: 'git.remote.error.rejected',
}

const { git } = bridge

export const fetchNow = () =>
  transferring(async ({ repoRoot }) => {
    const answer = await git.fetchRemote(repoRoot)
    if (!answer.ok) return failed(answer.error)
    await refresh()
    const { behind: n = 0, upstream } = gitStore.getState().repo?.status ?? {}
    if (!upstream) return { text: t('git.remote.error.noUpstream') }
    return { text: n > 0 ? t('git.remote.behindNotice', { n }) : t('git.remote.upToDate') }
  })

export const pullRebaseNow = () =>
  transferring(async ({ repoRoot }) => {
    const answer = await git.pullRebase(repoRoot)
    if (!('base' in answer)) return noticeOf(answer)
    const ways = [t('git.remote.keepCommits'), t('git.remote.dropCommits')] as const
    const choice = await askWhich(t('git.remote.pull'), answer.error, ...ways)
    const { onto } = answer.base
    return choice ? noticeOf(await git.pullRebase(repoRoot, choice === 'yes' ? { onto } : answer.base)) : null
  })

export const pushNow = () =>
  transferring(async ({ repoRoot, status }) => {
    const answer = await git.push(repoRoot)
    if (answer.ok && !answer.nothingToPush)
      return { text: t('git.remote.pushed', { summary: answer.summary }) }
    if (answer.ok) {
      return {
        text: t(
          status.entries.length > 0 ? 'git.remote.nothingToPushDirty' : 'git.remote.nothingToPushClean',
        ),
      }
    }
    // So that the pull button can say how far behind the branch is.
    if (answer.kind === 'non-fast-forward') await answerOf(git.fetchRemote(repoRoot))
    const hint = PUSH_HINTS[answer.kind]
    return failed(hint ? `${answer.error}\n${t(hint)}` : answer.error)
  })

export const stopTransfer = (): void => {
  void git.stop(gitStore.getState().repo?.repoRoot ?? '').catch(ignoreFailure)
}

export const continueOp = () => onRemote(async ({ repoRoot }) => noticeOf(await git.opContinue(repoRoot)))

/** Tabs are not saved first: the abort would throw away what was typed in them. */
export async function abortOp(label: string): Promise<void> {
  if (!(await askToConfirm(label, t('git.panel.pendingOp.abortConfirm', { label })))) return
  await onRemote(async ({ repoRoot }) => {
    const { queryDir } = gitStore.getState()
    const answer = await git.opAbort(repoRoot, queryDir)
    if (!('isQuestion' in answer)) return noticeOf(answer)
    if (!(await askToConfirm(label, answer.error))) return null
    return noticeOf(await git.opAbort(repoRoot, queryDir, true))
  })
}

export const setRemoteUrl = (url: string) =>
  onRemote(async ({ repoRoot }) => {
    const answer = await git.setRemoteUrl(repoRoot, url)
    if (!answer.ok) return failed(answer.error)
    gitStore.setState({ issues: [] }) // they were of the other repository
    return answer.warning ? { text: answer.warning, tone: 'warning' } : null
  })

export const removeRemote = () =>
  onRemote(async ({ repoRoot }) => {
    const answer = await git.removeRemote(repoRoot)
    return answer.ok ? null : failed(answer.error)
  })

/** Needs no repository: a private one cannot be cloned without. */
export const connectAccount = (host: string, token: string, username: string) =>
  reporting(async () => {
    const answer = await git.credentialSet(host, token, { username })
    return answer.ok ? { text: t('git.remote.connected', { host }) } : failed(answer.error)
  })

export const disconnectAccount = (host: string) =>
  onRemote(async () => {
    const answer = await git.credentialClear(host)
    return answer.ok ? { text: t('git.remote.disconnected', { host }) } : failed(answer.error)
  })

export const editPr = (fields: Partial<GitState['pullRequest']>): void =>
  gitStore.setState(({ pullRequest }) => ({ pullRequest: { ...pullRequest, ...fields } }))

export const createPr = (head: string) =>
  onRemote(async ({ repoRoot }) => {
    const update = whileInThisFolder()
    const { pullRequest } = gitStore.getState()
    const answer = await git.prCreate(repoRoot, { ...pullRequest, head })
    if (!answer.ok) return failed(answer.error)
    // Meanwhile the user may have written on.
    if (gitStore.getState().pullRequest === pullRequest)
      update({ pullRequest: { ...pullRequest, title: '', body: '' } })
    return {
      text: t('git.remote.prCreated', { url: answer.url }) + t('git.remote.prVia', { via: answer.via }),
    }
  })

export async function loadIssues(): Promise<void> {
  const { repo } = gitStore.getState()
  if (!repo) return
  const update = whileInThisFolder()
  update({ issuesBusy: true, issuesError: '' })
  const answer = await answerOf(git.issuesList(repo.repoRoot))
  if (!answer.ok) return update({ issuesBusy: false, issues: [], issuesError: answer.error })
  const { issues } = answer
  update({ issuesBusy: false, issues, issuesError: issues.length > 0 ? '' : t('git.remote.issues.none') })
}

const noticeOf = (answer: Result<{ summary: string }>): Notice =>
  answer.ok ? { text: answer.summary } : failed(answer.error)

const transferring = (work: (repo: RepoView) => Promise<Notice>) => onRemote(work, true)

async function onRemote(work: (repo: RepoView) => Promise<Notice>, isTransferring = false): Promise<boolean> {
  const { repo } = gitStore.getState()
  return repo !== null && reporting(() => work(repo), isTransferring)
}

/** Answers whether it went well. Even a failure may have changed something: a pull can stop on a conflict. */
async function reporting(work: () => Promise<Notice>, isTransferring = false): Promise<boolean> {
  const { queryDir, remoteBusy } = gitStore.getState()
  if (remoteBusy) return false
  const busy = { remoteBusy: true, isTransferring }
  atRemotes.set(queryDir, busy)
  gitStore.setState({ ...busy, remoteNotice: null })
  const remoteNotice = await work().catch((error) => failed(errorText(error)))
  await Promise.all([refresh(), refreshRemote()])
  atRemotes.delete(queryDir)
  const hasFailed = remoteNotice?.tone === 'error'
  if (gitStore.getState().queryDir === queryDir) {
    gitStore.setState({ remoteBusy: false, isTransferring: false, remoteNotice })
  } else if (hasFailed) {
    const [text = ''] = remoteNotice.text.split('\n')
    showToast(t('common.labelled', { label: baseName(queryDir), text }))
  }
  return !hasFailed
}

/** Whoever has stopped it knows why it has not gone through. */
const failed = (text: string): Notice => (text ? { text, tone: 'error' } : null)

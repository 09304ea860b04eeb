/** Pull requests and open issues of the service that hosts a repository's remote. */
import type { HostingIssue, PrForm, PrResult } from '@larkspan/core/git/remote.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import type { Result } from '@larkspan/core/result.ts'
import { say } from '../../base/say.ts'
import { findCredential, hostToProvider } from '../remote/credentials.ts'
import { readRemoteStatus } from '../remote/remoteLink.ts'
import type { Repo } from '../run/repoAt.ts'
import { callService } from './callService.ts'
import { createWithClient, signedInClient } from './cliRoute.ts'
import { HOSTING_APIS, ISSUES_IN_PAGE } from './providers.ts'

/** No repository has so many open issues; a service may begin anew for ever. */
const MAX_PAGES = 100

/** Through the service's client where the user is signed in to it, else with the stored token. */
export async function createPullRequest(repo: Repo, given: PrForm): Promise<PrResult> {
  const state = await readRemoteStatus(repo)
  if (!state.ok) return { ok: false, error: say('git.err.statusRead') }
  const { name, remote } = state.remote
  if (!remote)
    return { ok: false, error: name ? say('git.pr.unparsableRemote', { name }) : say('git.pr.noRemote') }

  const head = given.head || state.upstream?.replace(/^[^/]*\//, '') || state.branch || ''
  const form = {
    title: given.title.trim(),
    body: given.body ?? '',
    base: given.base.trim(),
    head: head.trim(),
    draft: given.draft ?? false,
  }
  if (!form.title) return { ok: false, error: say('git.pr.noTitle') }
  if (!form.base || !form.head) return { ok: false, error: say('git.pr.noBranch') }

  const { hostname: host, fullPath } = remote
  const provider = hostToProvider(host)
  if (!provider) return { ok: false, error: say('git.pr.unknownHost', { host }) }
  const client = await signedInClient(provider)
  if (client) return createWithClient(client, repo.root, form)

  const token = findCredential(host)?.token
  if (!token) return { ok: false, error: say('git.pr.notConnected', { host }) }
  const answer = await callService(HOSTING_APIS[provider].pullRequest(fullPath, token, form), token)
  if (!answer.ok) return answer
  const url = webPageOf(answer.json)
  return url ? { ok: true, url, via: 'pat' } : { ok: false, kind: 'error', error: say('git.pr.noPrUrl') }
}

export async function listIssues(repo: Repo, limit = Infinity): Promise<Result<{ issues: HostingIssue[] }>> {
  const state = await readRemoteStatus(repo)
  if (!state.ok) return { ok: false, error: say('git.err.statusRead') }
  const { remote } = state.remote
  const provider = remote && hostToProvider(remote.hostname)
  if (!remote || !provider) return { ok: false, error: say('git.pr.unparsable') }
  const token = findCredential(remote.hostname)?.token
  if (!token) return { ok: false, error: say('git.pr.notConnectedShort', { host: remote.hostname }) }

  const issues: HostingIssue[] = []
  for (let page = 1; page <= MAX_PAGES && issues.length < limit; page++) {
    const answer = await callService(HOSTING_APIS[provider].issues(remote.fullPath, token, page), token)
    if (!answer.ok) return { ok: false, error: answer.error }
    const entries = Array.isArray(answer.json) ? answer.json : []
    issues.push(...entries.flatMap(issueOf))
    if (entries.length < ISSUES_IN_PAGE) break
  }
  return { ok: true, issues: issues.slice(0, limit) }
}

/** GitHub lists pull requests among the issues. */
function issueOf(entry: unknown): HostingIssue[] {
  if (!isRecord(entry) || entry.pull_request) return []
  const number = entry.number ?? entry.iid
  if ((typeof number !== 'number' && typeof number !== 'string') || !number) return []
  return [{ number, title: String(entry.title ?? ''), url: webPageOf(entry) }]
}

function webPageOf(json: unknown): string {
  const url = isRecord(json) && (json.html_url ?? json.web_url)
  return typeof url === 'string' ? url : ''
}

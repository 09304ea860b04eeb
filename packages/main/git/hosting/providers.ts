/** The requests that each hosting service expects. */
import type { HostingProvider, PrForm } from '@larkspan/core/git/remote.ts'

export interface HostingRequest {
  url: string
  headers: Record<string, string>
  /** Posted as JSON; without one the request is a GET. */
  body?: object
}

interface HostingApi {
  pullRequest(fullPath: string, token: string, form: Required<PrForm>): HostingRequest
  /** Pages count from 1. */
  issues(fullPath: string, token: string, page: number): HostingRequest
}

/** The most that each of them gives. */
export const ISSUES_IN_PAGE = 100
const pageOf = (page: number) => `per_page=${ISSUES_IN_PAGE}&page=${page}`

const onGithub = (fullPath: string, rest: string, token: string) => ({
  url: `https://api.github.com/repos/${fullPath}/${rest}`,
  headers: {
    Authorization: `Bearer ${token}`,
    Accept: 'application/vnd.github+json',
    'X-GitHub-Api-Version': '2022-11-28',
  },
})

const onGitlab = (fullPath: string, rest: string, token: string) => ({
  url: `https://gitlab.com/api/v4/projects/${encodeURIComponent(fullPath)}/${rest}`,
  headers: { 'PRIVATE-TOKEN': token },
})

const giteeUrl = (fullPath: string, rest: string) => `https://gitee.com/api/v5/repos/${fullPath}/${rest}`

export const HOSTING_APIS: Record<HostingProvider, HostingApi> = {
  github: {
    pullRequest: (fullPath, token, { title, body, head, base, draft }) => ({
      ...onGithub(fullPath, 'pulls', token),
      body: { title, body, head, base, draft },
    }),
    issues: (fullPath, token, page) => onGithub(fullPath, `issues?state=open&${pageOf(page)}`, token),
  },
  gitlab: {
    pullRequest: (fullPath, token, { title, body, head, base, draft }) => ({
      ...onGitlab(fullPath, 'merge_requests', token),
      body: {
        source_branch: head,
        target_branch: base,
        title: draft ? `Draft: ${title}` : title,
        description: body,
      },
    }),
    issues: (fullPath, token, page) => onGitlab(fullPath, `issues?state=opened&${pageOf(page)}`, token),
  },
  gitee: {
    pullRequest: (fullPath, token, { title, body, head, base, draft }) => ({
      url: giteeUrl(fullPath, 'pulls'),
      headers: { Authorization: `token ${token}` },
      body: { access_token: token, title, body, head, base, draft },
    }),
    issues: (fullPath, token, page) => ({
      url: giteeUrl(fullPath, `issues?state=open&${pageOf(page)}&access_token=${encodeURIComponent(token)}`),
      headers: {},
    }),
  },
}

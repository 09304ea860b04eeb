import { existsSync } from 'node:fs'
import { delimiter } from 'node:path'
import { localServer } from '@larkspan/system/testing/localServer.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { say } from '../../base/say.ts'
import { answerConsent } from '../../workspace/consent/testing/answerConsent.ts'
import { freshProject, git } from '../testing/freshProject.ts'

const form = { title: ' Pump ', body: 'Why', base: 'main', head: 'fix', draft: true }
const fields = { title: 'Pump', body: 'Why', base: 'main', head: 'fix' }

type Answer = [status: number, body: string | object | undefined, headers?: Record<string, string>]

/** A project whose remote lies on `host`. Whatever is sent to a service reaches a local server with these answers. */
async function hostedOn(host: string, ...answers: Answer[]) {
  const { home, project, root } = freshProject({ a: '' })
  project.init().commit().git('remote', 'add', 'origin', `git@${host}:team/app.git`)
  await git.credentialSet(host, 'tok&1')
  home.write({ 'bin/gh': '#!/bin/sh\nexit 1', 'bin/glab': '#!/bin/sh\nexit 1' })
  vi.stubEnv('PATH', home.path('bin') + delimiter + process.env.PATH)

  const requests: object[] = []
  const { url: local } = await localServer(({ path, headers: sent, body: json }) => {
    requests.push({ to: path.slice(1), headers: sent, body: json && JSON.parse(json) })
    const [status, body, headers] = answers.shift() ?? [500, '']
    return { status, body, headers }
  })
  const realFetch = fetch
  vi.stubGlobal('fetch', (url: URL, init: RequestInit) => realFetch(url.href.replace('https:/', local), init))
  onTestFinished(() => void vi.unstubAllGlobals())
  return { home, project, root, requests }
}

test.each([
  {
    host: 'github.com',
    headers: { authorization: 'Bearer tok&1' },
    pulls: { to: 'api.github.com/repos/team/app/pulls', body: { ...fields, draft: true } },
    issues: 'api.github.com/repos/team/app/issues?state=open&per_page=100&page=1',
    listed: [
      { number: 7, title: 'T', html_url: 'U' },
      { number: 8, pull_request: {} },
    ],
    number: 7,
  },
  {
    host: 'gitlab.com',
    headers: { 'private-token': 'tok&1' },
    pulls: {
      to: 'gitlab.com/api/v4/projects/team%2Fapp/merge_requests',
      body: { title: 'Draft: Pump', description: 'Why', source_branch: 'fix', target_branch: 'main' },
    },
    issues: 'gitlab.com/api/v4/projects/team%2Fapp/issues?state=opened&per_page=100&page=1',
    listed: [{ iid: 7, title: 'T', web_url: 'U' }],
    number: 7,
  },
  {
    host: 'gitee.com',
    headers: { authorization: 'token tok&1' },
    pulls: {
      to: 'gitee.com/api/v5/repos/team/app/pulls',
      body: { ...fields, access_token: 'tok&1', draft: true },
    },
    issues: 'gitee.com/api/v5/repos/team/app/issues?state=open&per_page=100&page=1&access_token=tok%261',
    listed: [{ number: 'I1ICN6', title: 'T', html_url: 'U' }],
    number: 'I1ICN6',
  },
])('a pull request and the issues on $host', async ({ host, headers, pulls, issues, listed, number }) => {
  const { root, requests } = await hostedOn(host, [201, listed[0]], [200, listed])
  expect(await git.prCreate(root, form)).toEqual({ ok: true, url: 'U', via: 'pat' })
  expect(await git.issuesList(root)).toEqual({ ok: true, issues: [{ number, title: 'T', url: 'U' }] })
  expect(requests).toMatchObject([{ ...pulls, headers }, { to: issues }])
})

test.each<[string, Answer, object]>([
  [
    'its own reasons',
    [422, { message: 'Failed', errors: [{ message: 'Exists' }] }],
    { kind: 'validation', error: 'Failed；Exists' },
  ],
  ['no reason', [401, {}], { kind: 'auth', error: say('git.pr.auth') }],
  ['a page that repeats the token', [502, 'bad: tok&1'], { error: 'bad: ***' }],
  ["a gateway's page", [200, '<html>'], { error: say('git.pr.notJson') }],
  ['a redirect to another host', [307, '', { location: 'https://other.example/' }], { error: 'HTTP 307' }],
])('a service that answers with %s', async (_, answer, failure) => {
  const { root, requests } = await hostedOn('gitlab.com', answer)
  expect(await git.prCreate(root, form)).toMatchObject({ ok: false, ...failure })
  expect(requests).toHaveLength(1)
})

test('a service’s client, which has git look around, starts nothing that the folder names', async () => {
  const { home, project, root } = await hostedOn('github.com')
  home.write({ 'bin/gh': '#!/bin/sh\ngit status' })
  project.git('config', 'core.fsmonitor', `touch ${home.path('ran')}`)
  answerConsent(() => false)
  expect(await git.prCreate(root, form)).toMatchObject({ ok: false })
  expect(existsSync(home.path('ran'))).toBe(false)
})

test('all open issues are listed, though the newest page holds pull requests alone', async () => {
  const requested = Array(100).fill({ number: 8, pull_request: {} })
  const { root } = await hostedOn('github.com', [200, requested], [200, [{ number: 7 }]])
  expect(await git.issuesList(root)).toMatchObject({ issues: [{ number: 7 }] })
})

test('a renamed repository is followed on its own host', async () => {
  const { root } = await hostedOn('github.com', [301, '', { location: '/repositories/1/issues' }], [200, []])
  expect(await git.issuesList(root)).toEqual({ ok: true, issues: [] })
})

test.each([
  ['github.com', 'gh', '$(cat "$6")'],
  ['gitlab.com', 'glab', '$6'],
])('on %s a signed-in %s is used in place of the token', async (host, client, description) => {
  const { home, root, requests } = await hostedOn(host)
  home.write({ [`bin/${client}`]: `#!/bin/sh\ntest $1 = auth || echo "Made https://x/$4/${description}"` })
  expect(await git.prCreate(root, form)).toEqual({
    ok: true,
    url: 'https://x/Pump/Why',
    via: `cli:${client}`,
  })
  expect(requests).toEqual([])
})

/*
 * Runs `callHttp` against a real server on this machine that echoes each request as JSON. A
 * made-up DNS answer and a `fetch` that swaps the origin bring every host name to that server, so
 * the rules for addresses and redirects are tried without leaving the machine. One table reads the
 * echo to see what was sent, the other matches the answer's text, errors included.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import type { HttpBlock } from '@larkspan/core/types/plugin.ts'
import { afterAll, expect, test } from 'vitest'
import { freshProfile } from '../plugins/testing/freshProfile.ts'
import { callHttp } from './httpDriver.ts'

/** Tells what it was sent, unless the query asks for a redirect, a status, a long answer or none. */
const server = createServer(async (request, response) => {
  const { url = '', method, headers } = request
  const { to, status = 200, size, hang } = Object.fromEntries(new URL(url, 'http://x').searchParams)
  // The body begins but never ends, so the status arrives and the time limit strikes while the
  // body is being read.
  if (hang) return void response.write('…')
  const heard = { url, method, body: await text(request), key: headers.authorization ?? null }
  // With `self` the answer points back at its own address, so the redirects go on until the client
  // gives up.
  response.writeHead(Number(status), { location: to === 'self' ? url : (to ?? '') })
  response.end(size ? 'x'.repeat(Number(size)) : JSON.stringify(heard))
}).listen(0, '127.0.0.1')
// Port 0 lets the system choose, and `call` can read the chosen port only once the server listens.
await once(server, 'listening')
afterAll(() => void server.close())

/** The names resolve to public addresses, but for "inside.test"; the client brings every request to our server. */
function call(block: HttpBlock, args = {}) {
  const local = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return callHttp('probe', block, args, new AbortController().signal, {
    dnsLookup: async (name) => [{ address: name === 'inside.test' ? '10.0.0.1' : '198.51.100.7' }],
    // Only scheme and host are replaced, path and query stay. The dispatcher is left out because
    // it was made for the invented addresses, not for this server.
    fetch: (url, { dispatcher: _, ...init }) => fetch(url.replace(/^\w+:\/\/[^/]+/, local), init),
  })
}

/**
 * No row passes `gone`, and the expected body is `{"count":3}`: a field whose argument is missing
 * is left out, and `n` is sent as `count`.
 */
const post = {
  method: 'post',
  headers: { Authorization: '{key}' },
  jsonBody: true,
  bodyMap: { n: 'count', gone: 'gone' },
}

test.each([
  ['arguments are encoded', '/{q}', { url: '/a%20b%26c?n=3', method: 'POST', body: '{"count":3}', key: 'k' }],
  ['a 303 goes on as a GET', '/?status=303&to=/next', { url: '/next', method: 'GET', body: '', key: 'k' }],
  [
    'another origin gets no key',
    '/?status=307&to=https://b.test/',
    { method: 'POST', body: '{"count":3}', key: null },
  ],
])('%s', async (_what, path, heard) => {
  // `page` has no argument either, so the first row expects just `?n=3`.
  const block = { ...post, url: `https://a.test${path}`, query: { n: '{n}', page: '{page}' } }
  expect(JSON.parse(await call(block, { q: 'a b&c', n: 3, key: 'k' }))).toMatchObject(heard)
})

test.each<[HttpBlock, RegExp]>([
  [{ url: 'https://a.test/', parse: { type: 'json', pick: 'method' } }, /^GET$/],
  [{ url: 'http://127.1/' }, /^Error: 目标地址 127.0.0.1 为内网/],
  [{ url: 'https://u:p@a.test/' }, /^Error: url 不能包含内嵌凭据/],
  [
    { url: 'https://a.test/?status=302&to=https://inside.test/' },
    /^Error: 重定向目标被拒绝: 目标地址 10.0.0.1/,
  ],
  [{ url: 'https://a.test/?status=302&to=self' }, /^Error: HTTP 重定向次数过多/],
  [{ url: 'https://a.test/?status=404&size=900' }, /^Error: HTTP 404: x{500}…$/],
  [{ url: 'https://a.test/?size=30000' }, /^x{20000}\n\.\.\. \(响应过长已截断，完整 30000 字符已保存至 /],
  [{ url: 'https://a.test/?hang=1', timeoutMs: 50 }, /^Error: HTTP 请求超时（50ms）$/],
])('the answer of %j', async (block, answer) => {
  freshProfile()
  expect(await call(block)).toMatch(answer)
})

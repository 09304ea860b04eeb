import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { requestsGoDirectly } from '../requestsGoDirectly.ts'
import { setExtra } from '../settings/store.ts'
import { applyProxy, getProxyStatus } from './applyProxy.ts'

const system = vi.hoisted(() => ({ proxy: undefined as string | undefined }))
vi.mock('@larkspan/shell/systemProxy.ts', () => ({ findSystemProxy: async () => system.proxy }))

function setProxy(mode: 'system' | 'manual' | 'off', httpProxy = '', noProxy = '') {
  setExtra('proxy', { mode, httpProxy, httpsProxy: '', noProxy })
  return applyProxy()
}

/** Answers every request itself, plain or through a tunnel, and notes whom it was asked for. */
async function startProxy() {
  const asked: string[] = []
  const server = createServer((request, response) => {
    if (!request.url?.startsWith('/'))
      asked.push(`${request.headers.host} ${request.headers['proxy-authorization']}`)
    response.setHeader('connection', 'close').end('hello')
  })
  server.on('connect', (request, socket) => {
    asked.push(`${request.url} ${request.headers['proxy-authorization']}`)
    if (request.url?.endsWith(':443')) return void socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
    socket.write('HTTP/1.1 200 OK\r\n\r\n')
    server.emit('connection', socket)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  return { host: `127.0.0.1:${(server.address() as AddressInfo).port}`, asked }
}

afterEach(() => setProxy('off'))

test('requests and child processes go through the proxy, this machine’s own do not, and no password shows', async () => {
  const { host, asked } = await startProxy()
  const log = vi.spyOn(console, 'log')
  await setProxy('manual', `http://me:secret@${host}`, 'a.local，, localhost')

  expect(await (await fetch('http://far.invalid/')).text()).toBe('hello')
  await (await fetch(`http://${host}/`)).text()
  expect(asked).toEqual([expect.stringMatching(`^far.invalid(:80)? Basic ${btoa('me:secret')}`)])
  expect(process.env).toMatchObject({
    HTTPS_PROXY: `http://me:secret@${host}`,
    no_proxy: 'localhost,127.0.0.1,::1,a.local',
  })
  expect(JSON.stringify([log.mock.calls, await getProxyStatus()])).not.toContain('secret')

  await setProxy('off')
  expect([requestsGoDirectly(), process.env.HTTPS_PROXY]).toEqual([true, undefined])
})

test('a proxy that refuses, or is not there, is named as the reason', async () => {
  for (const host of [(await startProxy()).host, '127.0.0.1:2']) {
    await setProxy('manual', `http://${host}`)
    await expect(fetch('https://far.invalid/')).rejects.toThrow(host)
  }
})

test('asking for the status finds what has changed in the system, and follows it', async () => {
  await setProxy('system')
  system.proxy = 'http://127.0.0.1:7890'
  expect(await getProxyStatus()).toMatchObject({
    systemProbe: 'PROXY 127.0.0.1:7890',
    effectiveHttps: system.proxy,
  })
  expect(process.env.HTTPS_PROXY).toBe(system.proxy)

  await setProxy('off')
  system.proxy = undefined
  expect(await getProxyStatus(), 'also while it is not followed').toMatchObject({ systemProbe: 'DIRECT' })
})

test('a setting that changes while the system is being asked is the one that holds', async () => {
  await Promise.all([setProxy('system'), setProxy('manual', 'http://127.0.0.1:7890')])
  expect(process.env.HTTP_PROXY).toBe('http://127.0.0.1:7890')
})

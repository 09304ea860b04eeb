import { once } from 'node:events'
import { request } from 'node:http'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { CLOSE_CODES, type CoreMessage, readFrames, toFrames } from '@larkspan/core/channels/wire.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { openWindow } from './openWindow.ts'
import { startShell } from './startShell.ts'
import type { Shell } from './types.ts'

vi.mock('./secrets/openSecrets.ts', () => ({ openSecrets: async () => undefined })) // not this machine's key store

const until = <T>(read: () => T | undefined | false) => vi.waitUntil(read, { timeout: 20_000, interval: 5 })

async function start() {
  const folder = tempFolder({ 'dist/index.html': '<html>', 'beside.txt': 'private', 'Blink/Blink.ino': '' })
  const opened = await openWindow(folder, true)
  const shell = await startShell({
    ...opened,
    pageFolder: folder,
    dev: false,
    language: () => 'en',
    theme: () => 'dark',
  })
  onTestFinished(shell.stop)
  return { shell, folder, server: opened.server }
}

const newKey = async (shell: Shell) => (await shell.window.show())!.split('#key=')[1]!

/** A page as the server sees it; rejects when the upgrade is refused. */
async function connect(shell: Shell, key?: string, headers: Record<string, string> = {}, path = '/channels') {
  const own = `127.0.0.1:${shell.port}`
  const socket = new WebSocket(`ws://${own}${path}`, key ?? [], {
    headers: { origin: `http://${own}`, ...headers },
  })
  const heard: CoreMessage[] = []
  const read = readFrames((message) => heard.push(message as CoreMessage))
  if (path === '/channels')
    socket.on('message', (data: Buffer, isBinary) => read(isBinary ? data : String(data)))
  const closed = new Promise((resolve) => socket.on('close', resolve))
  await once(socket, 'open')
  const hears = <Kind extends CoreMessage['kind']>(kind: Kind) =>
    until(() => heard.find((message): message is CoreMessage & { kind: Kind } => message.kind === kind))
  const ask = (channel: string, input?: unknown) => {
    for (const frame of toFrames({ id: 1, channel, input })) socket.send(frame)
  }
  return { socket, heard, hears, ask, closed }
}

async function openPage(shell: Shell) {
  const page = await connect(shell, await newKey(shell))
  await page.hears('ready')
  return page
}

async function fetchFrom(shell: Shell, path: string, headers: Record<string, string> = {}, body?: object) {
  const sent = request({ host: '127.0.0.1', port: shell.port, path, headers, method: body ? 'POST' : 'GET' })
  const [response] = await once(sent.end(body && JSON.stringify(body)), 'response')
  return [response.statusCode, await text(response)]
}

describe.each(['/channels', '/lsp'])('the socket at %s', (path) => {
  test('opens only to the page itself, showing a key', async () => {
    const { shell } = await start()
    shell.acceptSockets('/lsp', () => {})
    const key = await newKey(shell)
    const rebound = `rebound.example:${shell.port}`
    const strangers: [key: string | undefined, headers: Record<string, string>][] = [
      [undefined, {}],
      ['guessed', {}],
      [key, { origin: 'http://foreign.example' }],
      [key, { origin: 'null' }],
      [key, { host: rebound, origin: `http://${rebound}` }],
    ]
    for (const [shown, headers] of strangers)
      await expect(connect(shell, shown, headers, path)).rejects.toThrow('403')
    await connect(shell, key, {}, path)
  })
})

test('the key in the address works once, the one that it is exchanged for lasts', async () => {
  const { shell } = await start()
  shell.acceptSockets('/lsp', (socket) => socket.onMessage((message) => socket.send(`heard ${message}`)))
  const first = await newKey(shell)
  const { key } = await (await connect(shell, first)).hears('key')
  await expect(connect(shell, first)).rejects.toThrow('403')

  const { socket } = await connect(shell, key, {}, '/lsp')
  socket.send('你好')
  expect(String((await once(socket, 'message'))[0])).toBe('heard 你好')
})

test('a key that the page has made opens the socket when the window holds it', async () => {
  const { shell, server } = await start()
  server.vouchForKeys(async (key) => key === 'held')
  await expect(connect(shell, 'guessed')).rejects.toThrow('403')
  const { key } = await (await connect(shell, 'held')).hears('key')
  expect(key).toBe('held')
})

test('only the built page is served, and only under its own name', async () => {
  const { shell } = await start()
  expect(await fetchFrom(shell, '/')).toEqual([200, '<html lang="en" data-theme="dark">'])
  expect(await fetchFrom(shell, '/', { host: 'rebound.example' })).toEqual([403, 'forbidden'])
  expect(await fetchFrom(shell, '/..%2Fbeside.txt')).toEqual([404, 'not found'])
  expect(await fetchFrom(shell, '/%zz')).toEqual([500, 'error'])
})

test('an early request waits for the handlers, and events keep their order with its answer', async () => {
  const { shell } = await start()
  const page = await openPage(shell)
  page.ask('compile', Uint8Array.of(1, 2))
  page.socket.ping()
  await once(page.socket, 'pong')
  shell.page.onRequest((channel, input) => {
    shell.page.send('complete', channel)
    throw new Error(`no room for ${[...(input as Uint8Array)]}`)
  })
  await page.hears('failure')
  expect(page.heard.slice(2)).toEqual([
    { kind: 'event', channel: 'complete', values: ['compile'] },
    { kind: 'failure', id: 1, message: 'no room for 1,2' },
  ])
})

test('who sends events together hears whether the page has read them, or has gone', async () => {
  const { shell } = await start()
  const page = await openPage(shell)
  expect(await shell.page.sendMany('line', [1, 2])).toBe(true)
  expect(page.heard.at(-1)).toEqual({ kind: 'events', channel: 'line', payloads: [1, 2] })

  page.socket.pause()
  const isRead = shell.page.sendMany('line', [3])
  page.socket.terminate()
  expect(await isRead).toBe(false)
})

test('a second page takes over only when the first has saved', async () => {
  const { shell } = await start()
  const first = await openPage(shell)
  shell.page.onTakeover(async () => false)
  expect(await (await connect(shell, await newKey(shell))).closed).toBe(CLOSE_CODES.otherPageUnsaved)
  expect(first.socket.readyState).toBe(WebSocket.OPEN)

  shell.page.onTakeover(async () => true)
  await openPage(shell)
  expect(await first.closed).toBe(CLOSE_CODES.displaced)
})

test('the page cannot pass off a path of its own as a dropped file', async () => {
  const { shell, folder } = await start()
  shell.page.onRequest(() => ({ ok: true }))
  const page = await openPage(shell)
  page.ask('file:registerDropped', { path: join(folder, 'beside.txt') })
  expect((await page.hears('answer')).value).toEqual({ ok: false, error: 'not-a-file' })
})

test('the chooser obeys its own origin only, and is cancelled when the page goes', async () => {
  const { shell, folder } = await start()
  const page = await openPage(shell)
  const chosen = shell.dialogs.open({ title: 'Open', kind: 'folder' })
  const { host, origin, pathname } = new URL('choose', (await page.hears('event')).values[0] as string)
  const choice = { folder, names: ['Blink'] }
  const pageOrigin = `http://127.0.0.1:${shell.port}`
  expect(await fetchFrom(shell, pathname, { host, origin: pageOrigin }, choice)).toEqual([403, 'forbidden'])
  expect(await fetchFrom(shell, '/guessed/choose', { host, origin }, choice)).toEqual([403, 'forbidden'])
  await fetchFrom(shell, pathname, { host, origin }, choice)
  expect(await chosen).toEqual([join(folder, 'Blink')])

  const unanswered = shell.dialogs.save({ defaultPath: 'export.md' })
  page.socket.close()
  expect(await unanswered).toBeNull()
})

import { lookup } from 'node:dns/promises'
import { join } from 'node:path'
import { localServer } from '@larkspan/system/testing/localServer.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { resolveLatestPortable } from '../detection/resolveLatestPortable.ts'
import { downloadVerified } from './download.ts'
import { requirePublicAddress } from './requirePublicAddress.ts'

vi.mock('node:dns/promises', { spy: true })
afterEach(() => vi.unstubAllEnvs())

test.each([
  ['refuses', undefined],
  ['is lost half-way', 'half'],
])('a connection that %s is told in words, with the address', async (_what, sent) => {
  const { url } = await localServer((_request, response) => {
    if (sent) response.writeHead(200, { 'content-length': 100 }).write(sent, () => response.destroy())
    else response.destroy()
    return undefined
  })
  const file = join(tempFolder(), 'tool')
  const download = downloadVerified(`${url}/tool`, '', file, { onProgress() {}, isUsersOwn: true })
  await expect(download).rejects.toThrow(`无法连接到 ${new URL(url).host}`)
})

test.each([
  ['https_proxy', '127.0.0.1', 'is asked for'],
  ['https_proxy', '10.0.0.1', 'is not asked for'],
  ['unused', '127.0.0.1', 'is not asked for'],
])('with %s set, a name that resolves to %s %s', async (variable, address, outcome) => {
  for (const name of ['http_proxy', 'https_proxy', 'HTTP_PROXY', 'HTTPS_PROXY']) vi.stubEnv(name, undefined)
  vi.stubEnv(variable, 'http://proxy.test:8080')
  vi.mocked(lookup).mockResolvedValueOnce([{ address, family: 4 }] as never)
  const asked = requirePublicAddress('https://files.test/tool')
  if (outcome === 'is asked for') await asked
  else await expect(asked).rejects.toThrow('公网的 https 地址')
})

test.each([
  'http://example.org/tool',
  'https://127.0.0.1/tool',
  'https://[::1]/tool',
  'https://localhost/tool',
  'https://192.168.1.1/tool',
])('what a plugin names is not asked of %s', async (url) => {
  const asked = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('asked'))
  onTestFinished(() => asked.mockRestore())
  await expect(downloadVerified(url, '', '', { onProgress() {} })).rejects.toThrow('公网的 https 地址')
  await expect(resolveLatestPortable(url, '*')).rejects.toThrow('公网的 https 地址')
  expect(asked).not.toHaveBeenCalled()
})

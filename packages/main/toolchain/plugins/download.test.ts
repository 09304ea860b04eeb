import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test } from 'vitest'
import { downloadVerified } from './download.ts'

test.each([
  ['refuses', undefined],
  ['is lost half-way', 'half'],
])('a connection that %s is told in words, with the address', async (_what, sent) => {
  const server = createServer((_request, response) => {
    if (sent) response.writeHead(200, { 'content-length': 100 }).write(sent, () => response.destroy())
    else response.destroy()
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  const file = join(tempFolder(), 'tool')
  const download = downloadVerified(`http://${host}/tool`, '', file, { onProgress() {} })
  await expect(download).rejects.toThrow(`无法连接到 ${host}`)
})

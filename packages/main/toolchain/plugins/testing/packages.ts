/** For tests: plugin packages as folders and as archives, and a server that hands them out. */
import { hash } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { onTestFinished } from 'vitest'
import { ZipFile } from 'yazl'
import { manifestOf } from './freshProfile.ts'

export const packageOf = (id: string, rest: Partial<PluginManifest> = {}, files = {}) =>
  tempFolder({ 'plugin.json': JSON.stringify(manifestOf(id, rest)), ...files })
export const digestOf = (content: string | Buffer) => hash('sha256', content)

export function zipOf(files: Record<string, string>): Promise<Buffer> {
  const zip = new ZipFile()
  for (const [name, content] of Object.entries(files))
    zip.addBuffer(Buffer.from(content), name, { mode: 0o100755 })
  zip.end()
  return buffer(zip.outputStream)
}

/** Serves these files by name; `/moved` redirects to the first of them. One whose content is "…" never ends. */
export async function serve(files: Record<string, string | Buffer>): Promise<string> {
  const server = createServer(({ url = '' }, response) => {
    const file = files[url.slice(1)]
    if (url === '/moved') response.writeHead(302, { location: `/${Object.keys(files)[0]}` }).end()
    else if (file === '…') response.write(file)
    else response.writeHead(file ? 200 : 404).end(file)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

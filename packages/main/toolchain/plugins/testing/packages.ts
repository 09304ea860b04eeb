/** For tests: plugin packages as folders and as archives, and a server that hands them out. */
import { hash } from 'node:crypto'
import { buffer } from 'node:stream/consumers'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import { localServer } from '@larkspan/system/testing/localServer.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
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
  const { url } = await localServer(({ path }, response) => {
    const body = files[path.slice(1)]
    if (path === '/moved') return { status: 302, headers: { location: `/${Object.keys(files)[0]}` } }
    if (body !== '…') return { status: body ? 200 : 404, body }
    response.write(body)
    return undefined
  })
  return url
}

/**
 * Serves plugins' views. Each plugin has a host of its own, apart from the page's site so that its frame gets a
 * process of its own, and under a label that is new at each start so that nobody else can ask for its files.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { FindViewFile } from '../types.ts'
import { contentType } from './contentType.ts'
import { type LoopbackServer, newSecret } from './LoopbackServer.ts'
import { pathOf } from './sendFile.ts'

/**
 * What may stand before a page's elements; a script before `<!doctype>` would change how the browser lays it out. None in
 * UTF-16, whose mark must come first and which single bytes would garble.
 */
const PROLOGUE = /^(?!\xff\xfe|\xfe\xff)(?:\s|\xef\xbb\xbf|<!--.*?-->|<[!?][^>]*>)*/s
const REFUSE_DROPS = join(import.meta.dirname, '..', 'chooser', 'page', 'refuseDrops.js')

export class ViewHost {
  /** A plugin's id in place of the `*` gives the origin of its views. */
  readonly origins: string
  readonly #server: LoopbackServer
  readonly #beforeId = `${newSecret()}.`
  readonly #afterId: string

  constructor(server: LoopbackServer) {
    this.#server = server
    this.#afterId = `.larkspan-view.localhost:${server.port}`
    this.origins = `http://${this.#beforeId}*${this.#afterId}`
  }

  serve(findFile: FindViewFile): void {
    this.#server.serve(
      (host) => host.startsWith(this.#beforeId) && host.endsWith(this.#afterId),
      async (request, response) => {
        const pluginId = request.headers.host!.slice(this.#beforeId.length, -this.#afterId.length)
        const file = await findFile(pluginId, pathOf(request).replace(/^\/+/, ''))
        if (typeof file !== 'string') return void response.writeHead(file.status).end(file.reason)
        const type = contentType(file)
        const content = await readFile(file)
        const body = type.startsWith('text/html') ? await this.#asView(content) : content
        response.writeHead(200, this.#headersFor(type)).end(body)
      },
    )
  }

  /** Plugins know their files under a scheme of their own, which no browser does, and nothing of a workbench around them. */
  async #asView(page: Buffer): Promise<Buffer> {
    // As single bytes, so that whatever the encoding nothing else changes.
    const served = page
      .toString('latin1')
      .replace(/pelorand-plugin:\/\/([a-z0-9-]+)/g, (_, id) => this.origins.replace('*', id))
    // First, as the page may name a policy that allows its own scripts alone.
    const script = `<script type="module">${await readFile(REFUSE_DROPS, 'latin1')}</script>`
    return Buffer.from(
      served.replace(PROLOGUE, (prologue) => prologue + script),
      'latin1',
    )
  }

  #headersFor(type: string) {
    const ownFiles = `data: http://*${this.#afterId}`
    const policy =
      `default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src ${ownFiles}; ` +
      `font-src ${ownFiles}; connect-src 'none'; base-uri 'none'; form-action 'none'`
    return {
      'Content-Type': type,
      'Cache-Control': 'no-store',
      'X-Content-Type-Options': 'nosniff',
      // On every file: a picture in SVG is a document with scripts too, once a frame goes to it.
      'Content-Security-Policy': policy,
      // A sandboxed frame has no origin, so even its own fonts come to it from another.
      ...(type.startsWith('font/') && { 'Access-Control-Allow-Origin': 'null' }),
    }
  }
}

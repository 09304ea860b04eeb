/**
 * The chooser of files and folders: a plain page that the workbench shows in a frame. What the user picks there
 * becomes trusted, so it lives at an origin of its own and its requests are taken from that origin only, and only
 * under the secret path of the choice that is open.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { SHELL_CHANNELS } from '@larkspan/core/channels/wire.ts'
import type { ShellOptions } from '../openWindow.ts'
import { type LoopbackServer, newSecret } from '../server/LoopbackServer.ts'
import type { SocketPageLink } from '../server/SocketPageLink.ts'
import { pathOf, sendFile } from '../server/sendFile.ts'
import type { Dialogs } from '../types.ts'
import { Choice, type Question } from './Choice.ts'

const PAGE_FOLDER = join(import.meta.dirname, 'page')

export class Chooser implements Dialogs {
  readonly #host: string
  readonly #policy: string
  readonly #page: SocketPageLink
  readonly #options: ShellOptions
  #open: { secret: string; choice: Choice } | undefined

  constructor(server: LoopbackServer, page: SocketPageLink, options: ShellOptions) {
    this.#host = `larkspan-chooser.localhost:${server.port}`
    this.#policy = `default-src 'self'; frame-ancestors ${server.pageHosts.map((host) => `http://${host}`).join(' ')}`
    this.#page = page
    this.#options = options
    server.serve(
      (host) => host === this.#host,
      (request, response) => this.#respond(request, response),
    )
    page.onDisconnect(() => this.#open?.choice.cancel())
    page.intercept(SHELL_CHANNELS.cancelChooser, () => this.#open?.choice.cancel())
  }

  open(options: Parameters<Dialogs['open']>[0]): Promise<string[]> {
    return this.#ask(options)
  }

  async save(options: Parameters<Dialogs['save']>[0]): Promise<string | null> {
    const [path] = await this.#ask({ ...options, kind: 'save' })
    return path ?? null
  }

  async #ask(question: Question): Promise<string[]> {
    if (this.#open || !this.#page.isConnected()) return []
    const [secret, choice] = [newSecret(), new Choice(question, this.#options.language())]
    this.#open = { secret, choice }
    this.#page.send(SHELL_CHANNELS.chooser, `http://${this.#host}/${secret}/index.html`)
    const paths = await choice.paths
    this.#open = undefined
    this.#page.send(SHELL_CHANNELS.chooser)
    return paths
  }

  async #respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const [, first, ...rest] = pathOf(request).split('/')
    const name = rest.join('/')
    const open = this.#open
    if (first === 'workbench' && /\.(css|woff2)$/.test(name))
      return sendFile(response, this.#options.pageFolder, name)
    if (!open || first !== open.secret) return void response.writeHead(403).end('forbidden')
    if (request.method === 'GET')
      return sendFile(response, PAGE_FOLDER, name, {
        'Content-Security-Policy': this.#policy,
        'Cache-Control': 'no-store',
      })
    if (request.headers.origin !== `http://${this.#host}`)
      return void response.writeHead(403).end('forbidden')

    const answer = await open.choice.act(name, await json(request))
    response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(answer))
  }
}

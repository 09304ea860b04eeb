/** The page's connection to the language server, and the models that are open on it. */

import { RpcCaller } from '@larkspan/core/async/RpcCaller.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import type { Diagnostic, RpcMessage } from '@larkspan/core/types/lsp.ts'
import { openGuardedSocket } from '@larkspan/page-bridge/guardedSocket.ts'
import { type Model, monaco } from '../editor/monaco/monaco.ts'
import { toMarker } from './convert.ts'

const ANSWER_TIMEOUT_MS = 15_000
const TYPING_PAUSE_MS = 250

export class LspClient {
  #socket = this.#connect()
  readonly #caller = new RpcCaller((json) => this.#write(json), ANSWER_TIMEOUT_MS)
  #unsent: string[] = []
  readonly #followed = new Set<Model>()
  readonly #changed = new Set<Model>()
  #typingTimer: ReturnType<typeof setTimeout> | undefined

  constructor() {
    this.#begin()
  }

  /** Mends a lost connection: the server has forgotten all texts with it. */
  reconnect(): void {
    if (this.#socket.readyState <= WebSocket.OPEN) return
    this.#unsent = []
    this.#changed.clear()
    this.#socket = this.#connect()
    this.#begin()
  }

  /** Keeps a model open on the server, text and all, for as long as it lives. */
  follow(model: Model): void {
    this.#followed.add(model)
    this.#open(model)
    model.onDidChangeContent(() => {
      this.#changed.add(model)
      clearTimeout(this.#typingTimer)
      this.#typingTimer = setTimeout(() => this.#sendChanges(), TYPING_PAUSE_MS)
    })
    model.onWillDispose(() => {
      this.#followed.delete(model)
      this.#changed.delete(model)
      this.#caller.notify('textDocument/didClose', { textDocument: { uri: model.uri.toString() } })
    })
  }

  /** The server's result, or nothing after any failure: the editor works on without help. */
  async request<Answer>(method: string, params: object): Promise<Answer | undefined> {
    if (this.#socket.readyState > WebSocket.OPEN) return undefined
    // The question is about the text on the screen, not that of a quarter second ago.
    this.#sendChanges()
    const { result } = await this.#caller.request(method, params)
    return (result ?? undefined) as Answer | undefined
  }

  /** Has the server look at the disk again. */
  recheck(): void {
    this.#caller.notify('workspace/didChangeWatchedFiles', { changes: [] })
  }

  dispose(): void {
    clearTimeout(this.#typingTimer)
    this.#socket.onerror = null
    this.#socket.close()
  }

  #connect(): WebSocket {
    const socket = openGuardedSocket('/lsp')
    socket.onopen = () => {
      for (const json of this.#unsent.splice(0)) this.#write(json)
    }
    socket.onmessage = ({ data }) => {
      const message = parseJson(data)
      if (isRecord(message)) this.#hear(message)
    }
    socket.onerror = () => console.warn('[LSP] unavailable: WebSocket error')
    socket.onclose = () => this.#caller.failAll('LSP closed')
    return socket
  }

  #begin(): void {
    void this.#caller.request('initialize', { processId: null, rootUri: null, capabilities: {} })
    for (const model of this.#followed) this.#open(model)
  }

  #open(model: Model): void {
    const textDocument = {
      uri: model.uri.toString(),
      languageId: model.getLanguageId(),
      version: model.getVersionId(),
      text: model.getValue(),
    }
    this.#caller.notify('textDocument/didOpen', { textDocument })
  }

  #sendChanges(): void {
    for (const model of this.#changed) {
      this.#caller.notify('textDocument/didChange', {
        textDocument: { uri: model.uri.toString(), version: model.getVersionId() },
        contentChanges: [{ text: model.getValue() }],
      })
    }
    this.#changed.clear()
  }

  #write(json: string): void {
    if (this.#socket.readyState === WebSocket.CONNECTING) this.#unsent.push(json)
    else if (this.#socket.readyState === WebSocket.OPEN) this.#socket.send(json)
  }

  #hear(message: RpcMessage): void {
    this.#caller.settle(message)
    if (message.method !== 'textDocument/publishDiagnostics') return
    const { uri, diagnostics } = message.params as { uri: string; diagnostics: Diagnostic[] }
    // Parsing brings both spellings of a URI to Monaco's own.
    const model = monaco.editor.getModel(monaco.Uri.parse(uri))
    if (model) monaco.editor.setModelMarkers(model, 'clangd', diagnostics.map(toMarker))
  }
}

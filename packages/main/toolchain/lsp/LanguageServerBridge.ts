/** Stands between the editor and clangd. It holds the open files' texts, so clangd can be replaced at any time. */

import { basename, dirname } from 'node:path'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { type Fields, fieldsOf, firstText, listOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { isCppFile, isInoFile } from '@larkspan/core/project/projectParser.ts'
import { errorText } from '@larkspan/core/result.ts'
import { normalizeNewlines } from '@larkspan/core/text/normalizeNewlines.ts'
import {
  COMPLETION_TRIGGERS,
  type Diagnostic,
  READ_SOURCE,
  type RpcMessage,
} from '@larkspan/core/types/lsp.ts'
import type { RelaySocket } from '@larkspan/shell/types.ts'
import { decodeText } from '@larkspan/system/decodeText.ts'
import { bytesOf, isFolder, stampOf, textOf } from '@larkspan/system/lookAround.ts'
import { sendToPage } from '../../base/events.ts'
import { validateProjectPath } from '../../workspace/project/trust.ts'
import { isSource } from '../arduino/isSource.ts'
import { CLANGD_DOWNLOADS, ClangdDownload } from './ClangdDownload.ts'
import { findClangd } from './findClangd.ts'
import { ProjectDatabase } from './ProjectDatabase.ts'
import { ProjectHelp } from './ProjectHelp.ts'
import { documentUriOf, normalPath, pathToUri, uriToPath } from './uris.ts'

const CAPABILITIES = {
  textDocumentSync: 1,
  completionProvider: { triggerCharacters: COMPLETION_TRIGGERS },
  hoverProvider: true,
  definitionProvider: true,
  referencesProvider: true,
  documentSymbolProvider: true,
  documentFormattingProvider: true,
}

export class LanguageServerBridge {
  readonly #texts = new Map<string, string>()
  /** What clangd said last, of which text, and how the file on disk was then. */
  readonly #diagnostics = new Map<string, { list: Diagnostic[]; text?: string; stamp?: string }>()
  /** Sources outside the workspace to which a definition has led; the editor may read these and no others. */
  readonly #reachedSources = new Set<string>()
  readonly #download: ClangdDownload
  #help: ProjectHelp | undefined
  /** What the editor has asked for while there was no clangd. It asks only once. */
  #waiting: [projectPath: string, fqbn: string] | undefined
  #editor: RelaySocket | undefined

  /** Where a user has no clangd, it comes from `downloads`. */
  constructor(downloads = {}) {
    this.#download = new ClangdDownload(downloads)
  }

  /** Serves an editor. There is one page, so a new connection takes over. */
  connect(socket: RelaySocket): void {
    this.#editor?.close()
    this.#changeEditor(socket)
    socket.onClose(() => this.#editor === socket && this.#changeEditor(undefined))
    socket.onMessage((text) => {
      const message = parseJson(text)
      if (this.#editor === socket && isRecord(message)) void this.#serve(socket, message)
    })
  }

  /** Resolves when clangd works for this project and board, or has been found missing; then it is fetched. */
  async initProject(projectPath: string, fqbn = ''): Promise<void> {
    const projectDir = normalPath(isFolder(projectPath) ? projectPath : dirname(projectPath))
    const current = this.#help?.database
    if (current?.projectDir !== projectDir || current.fqbn !== fqbn) {
      void this.#endHelp()
      const program = findClangd()
      if (!program) return this.#helpOnceFetched([projectPath, fqbn])
      sendToPage('lsp:clangd', { state: 'there' })
      const database = new ProjectDatabase(projectDir, fqbn)
      this.#help = new ProjectHelp(program, database, this.#texts, (path, list) => this.#publish(path, list))
      console.log('[LS Bridge] Starting clangd for', basename(projectDir), fqbn)
    }
    await this.#help?.started
  }

  isReady(): boolean {
    return this.#help?.isReady ?? false
  }

  /** Whether references may still be missing. */
  isIndexing(): boolean {
    return this.#help?.isIndexing ?? false
  }

  /** Nothing where clangd has not checked the file as it is now. */
  getDiagnostics(uri: string): Diagnostic[] | undefined {
    const path = uriToPath(uri)
    const known = this.#diagnostics.get(path)
    if (!known || known.text !== this.#textAt(path)) return undefined
    // Else the editor has yet to take in what an agent has just written.
    const isAsShown = known.stamp === stampOf(path) || isSaved(path, known.text ?? '')
    return isAsShown ? known.list : undefined
  }

  /** One request for the agent, about a file that the editor need not have open; null without a running clangd. */
  async query(method: string, params: Fields, filePath?: string): Promise<RpcMessage | null> {
    if (!this.isReady()) return null
    const path = filePath && normalPath(filePath)
    const isBorrowed = path && !this.#texts.has(path)
    const text = isBorrowed ? (textOf(path) ?? '') : undefined
    if (isBorrowed) this.#texts.set(path, text ?? '')
    const answer = await this.#help?.request(method, params, path)
    if (isBorrowed && this.#texts.get(path) === text) this.#setText(path, undefined)
    return answer ?? null
  }

  /** Looks for clangd again, which the user may have installed meanwhile, and else begins its download anew. */
  async fetchClangd(): Promise<void> {
    const waiting = this.#waiting
    await this.#download.forget()
    if (waiting) await this.initProject(...waiting)
  }

  cancelClangd(): Promise<void> {
    return this.#download.cancel()
  }

  /** Ends clangd, what the CLI is doing for it, and its download. */
  async stop(): Promise<void> {
    await Promise.all([this.#endHelp(), this.#download.cancel()])
  }

  async #endHelp(): Promise<void> {
    const help = this.#help
    this.#help = undefined
    this.#waiting = undefined
    this.#diagnostics.clear()
    await help?.stop()
  }

  #helpOnceFetched(waiting: [projectPath: string, fqbn: string]): void {
    this.#waiting = waiting
    void this.#download.fetch().then((hasCome) => {
      if (hasCome && this.#waiting === waiting) void this.initProject(...waiting)
    })
  }

  async #serve(socket: RelaySocket, { id, method = '', params }: RpcMessage): Promise<void> {
    let answer: RpcMessage | undefined
    try {
      if (id === undefined) return this.#note(method, fieldsOf(params))
      answer = await this.#answer(method, fieldsOf(params))
    } catch (error) {
      console.warn(`[LS Bridge] ${method} failed:`, errorText(error))
      answer = { error: { code: -32603, message: errorText(error) } }
    }
    const nothing = method === 'textDocument/completion' ? { isIncomplete: false, items: [] } : null
    if (id !== undefined) send(socket, { ...(answer ?? { result: nothing }), id })
  }

  #note(method: string, params: Fields): void {
    const path = uriToPath(documentUriOf(params))
    if (
      method === 'textDocument/didOpen' &&
      (isInoFile(path) || isCode(path) || this.#reachedSources.has(path))
    ) {
      if (!this.#reachedSources.has(path)) validateProjectPath(path)
      this.#setText(path, firstText(fieldsOf(params.textDocument).text))
      // A tab of a sketch that is open already changes nothing for clangd, which then says nothing new.
      const known = this.#diagnostics.get(path)
      if (known && isInoFile(path)) this.#publish(path, known.list)
    }
    if (method === 'textDocument/didChange' && this.#texts.has(path))
      this.#setText(path, firstText(fieldsOf(listOf(params.contentChanges).at(-1)).text))
    if (method === 'textDocument/didClose') this.#setText(path, undefined)
    if (method === 'workspace/didChangeWatchedFiles') {
      this.#help?.recheck()
      // That is only done for what is open.
      const open = new Set([...this.#texts.keys()].map(asChecked))
      for (const path of this.#diagnostics.keys())
        if (!open.has(asChecked(path))) this.#diagnostics.delete(path)
    }
  }

  async #answer(method: string, params: Fields): Promise<RpcMessage | undefined> {
    if (method === 'initialize') return { result: { capabilities: CAPABILITIES } }
    if (method === READ_SOURCE) {
      const path = uriToPath(firstText(params.uri))
      return { result: (this.#reachedSources.has(path) && textOf(path)) || null }
    }
    const path = uriToPath(documentUriOf(params))
    if (!this.#texts.has(path)) return undefined
    const answer = await this.#help?.request(method, params, path)
    if (method === 'textDocument/definition') {
      const targets = listOf(answer?.result).map((location) => uriToPath(firstText(fieldsOf(location).uri)))
      for (const target of targets.filter(isSource)) this.#reachedSources.add(target)
    }
    return answer
  }

  #setText(path: string, text: string | undefined): void {
    if (text === undefined) this.#texts.delete(path)
    else this.#texts.set(path, text)
    this.#help?.sync()
  }

  #changeEditor(socket: RelaySocket | undefined): void {
    this.#editor = socket
    this.#texts.clear()
    this.#reachedSources.clear()
    this.#help?.sync()
  }

  /** As the editor has it, or else as it is saved. */
  #textAt(path: string): string | undefined {
    return this.#texts.get(path) ?? textOf(path)
  }

  #publish(path: string, list: Diagnostic[] | undefined): void {
    if (list) this.#diagnostics.set(path, { list, text: this.#textAt(path), stamp: stampOf(path) })
    else this.#diagnostics.delete(path)
    const params = { uri: pathToUri(path), diagnostics: list ?? [] }
    if (this.#editor) send(this.#editor, { method: 'textDocument/publishDiagnostics', params })
  }
}

// The user's CMake then writes down how it compiles each file, which `ownDatabase.ts` reads.
process.env.CMAKE_EXPORT_COMPILE_COMMANDS ??= 'ON'

/** clangd checks the tabs of a sketch as one, of which any may be open. */
const asChecked = (path: string) => (isInoFile(path) ? dirname(path) : path)

/** `build_opt.h` holds flags for the compiler. */
const isCode = (path: string) => isCppFile(path) && basename(path) !== 'build_opt.h'

function isSaved(path: string, text: string): boolean {
  const bytes = bytesOf(path)
  return bytes !== undefined && normalizeNewlines(decodeText(bytes).text) === normalizeNewlines(text)
}

/** `LARKSPAN_KEEP_STAND_IN` is for tests, which must find the same tools on every machine. */
export const languageServer = new LanguageServerBridge(
  process.env.LARKSPAN_KEEP_STAND_IN ? undefined : CLANGD_DOWNLOADS,
)

const send = (socket: RelaySocket, message: RpcMessage): void =>
  socket.send(JSON.stringify({ ...message, jsonrpc: '2.0' }))

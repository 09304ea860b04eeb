/**
 * The index of the project's symbols and of earlier chats, as the core process sees it. The first request starts the
 * worker, and the first after its death a new one. Questions reject when they fail; what only feeds the index logs.
 */
import { resolve } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import type { SessionSearchHit, SymbolHit } from '@larkspan/core/types/indexer.ts'
import { IndexerProxy } from './IndexerProxy.ts'
import type {
  ArgsOf,
  IndexerContext,
  IndexerMethod,
  LeftMessage,
  ResultOf,
  SessionSearchOptions,
  SymbolSearchOptions,
} from './protocol.ts'

let context: IndexerContext | undefined
let proxy: IndexerProxy | undefined
let activeProject = ''

export function startIndexer(given: IndexerContext): void {
  context = given
}

export async function stopIndexer(): Promise<void> {
  context = undefined
  activeProject = ''
  await proxy?.stop()
  proxy = undefined
}

/** Makes this the one project that is watched. Resolves when its walk has ended. */
export async function ensureProjectIndexed(projectPath: string): Promise<void> {
  if (!projectPath) return
  activeProject = resolve(projectPath)
  await tell('ensureProjectIndexed', { projectPath: activeProject })
}

/** Whether all sources of the project have been read, now or in an earlier run. */
export const hasProjectIndex = (projectPath: string): Promise<boolean> =>
  ask('hasProjectIndex', { projectPath: resolve(projectPath) })

/** The definitions whose names match, best first. */
export const querySymbols = (
  projectPath: string,
  query: string,
  opts: SymbolSearchOptions = {},
): Promise<SymbolHit[]> => ask('querySymbols', { projectPath: resolve(projectPath), query, opts })

export function indexSessionMessage(
  sessionId: string,
  projectPath: string,
  role: string,
  content: string,
  ts = Date.now(),
  messageId?: string,
): void {
  void tell('indexSessionMessage', { sessionId, projectPath, role, content, ts, messageId })
}

/** What belongs to messages that have left the chat is found no more, until they come back. */
export const moveIndexedMessages = (
  sessionId: string,
  left: LeftMessage[],
  returned: string[],
): Promise<void> => tell('moveMessages', { sessionId, left, returned })

export const deleteIndexedSession = (sessionId: string): Promise<void> => tell('deleteSession', { sessionId })

/** The best hit of each chat, best first. */
export const searchSessions = (query: string, opts: SessionSearchOptions = {}): Promise<SessionSearchHit[]> =>
  ask('searchSessions', { query, opts })

/** The newest messages of a chat, oldest first: 30 unless told otherwise. */
export const getSessionMessages = (sessionId: string, limit?: number): Promise<SessionSearchHit[]> =>
  ask('getSessionMessages', { sessionId, limit })

async function ask<Method extends IndexerMethod>(
  method: Method,
  args: ArgsOf<Method>,
): Promise<ResultOf<Method>> {
  if (!context) throw new Error(`索引进程未就绪（${method}）`)
  if (!proxy || proxy.hasEnded) {
    const replacesOne = proxy !== undefined
    proxy = new IndexerProxy(context)
    // The watcher died with the old worker.
    if (replacesOne) void ensureProjectIndexed(activeProject)
  }
  return proxy.request(method, args)
}

async function tell<Method extends IndexerMethod>(method: Method, args: ArgsOf<Method>): Promise<void> {
  try {
    await ask(method, args)
  } catch (error) {
    // What the shutdown cuts short is no failure.
    if (context) console.warn(`[indexer] ${method}:`, errorText(error))
  }
}

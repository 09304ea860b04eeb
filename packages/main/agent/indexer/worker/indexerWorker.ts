/** The entry of the worker thread. An index that cannot be opened answers as an empty one does. */
import { parentPort } from 'node:worker_threads'
import { attempt, errorText } from '@larkspan/core/result.ts'
import type { IndexerContext, IndexerMethods, IndexerReply, IndexerRequest } from '../protocol.ts'
import { ChatIndex } from './ChatIndex.ts'
import { importOldChats } from './importOldChats.ts'
import { ProjectIndexer } from './ProjectIndexer.ts'
import { SymbolIndex } from './SymbolIndex.ts'

const { userDataDir }: IndexerContext = JSON.parse(process.env.PELORAND_INDEXER_CTX!)
const symbols = tryToOpen('code-index', () => new SymbolIndex(userDataDir))
const projects = symbols && new ProjectIndexer(symbols)
const chats = tryToOpen('session-query', () => new ChatIndex(userDataDir))
if (chats) importOldChats(chats, userDataDir)

const methods: IndexerMethods = {
  ensureProjectIndexed: ({ projectPath }) => projects?.follow(projectPath),
  hasProjectIndex: ({ projectPath }) => !projects || projects.hasWalked(projectPath),
  querySymbols: ({ projectPath, query, opts }) => symbols?.search(projectPath, query, opts) ?? [],
  indexSessionMessage: (message) => chats?.add([message]),
  searchSessions: ({ query, opts }) => chats?.search(query, opts) ?? [],
  getSessionMessages: ({ sessionId, limit }) => chats?.newestOf(sessionId, limit) ?? [],
  deleteSession: ({ sessionId }) => chats?.deleteSession(sessionId),
  moveMessages: ({ sessionId, left, returned }) => chats?.moveMessages(sessionId, left, returned),
}

parentPort!.on('message', async ({ id, method, args }: IndexerRequest) => {
  // The proxy's types pair each method with its arguments.
  const outcome = await attempt(async () => ({ result: await methods[method](args as never) }))
  parentPort!.postMessage({ id, ...outcome } satisfies IndexerReply)
})

function tryToOpen<Index>(tag: string, open: () => Index): Index | undefined {
  try {
    return open()
  } catch (error) {
    console.warn(`[${tag}] 初始化失败（检索禁用）:`, errorText(error))
    return undefined
  }
}

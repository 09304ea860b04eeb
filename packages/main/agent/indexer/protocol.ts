/** What the core process and the indexer's worker thread say to each other. */
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import type { SessionSearchHit, SymbolHit } from '@larkspan/core/types/indexer.ts'

/** The worker finds it as JSON in `PELORAND_INDEXER_CTX`. */
export interface IndexerContext {
  /** Holds both databases and the folder of saved chats. */
  userDataDir: string
}

export interface SessionSearchOptions {
  /** 5 when absent. */
  limit?: number
  /** Without it, the chats of all projects are searched. */
  projectPath?: string
  excludeSessionId?: string
}

export interface SymbolSearchOptions {
  /** 20 when absent. */
  limit?: number
  /** Only the best match of each file. */
  onePerFile?: boolean
}

export interface IndexedMessage {
  sessionId: string
  projectPath: string
  role: string
  content: string
  ts: number
  /** Of the chat's message to which the text belongs. What came from the old log lacks it. */
  messageId?: string
}

/** Its content is what went to the model, skills and attachments included. */
export type LeftMessage = Pick<DisplayMessage, 'id' | 'role' | 'content'>

export interface IndexerMethods {
  ensureProjectIndexed(args: { projectPath: string }): Promise<void> | undefined
  hasProjectIndex(args: { projectPath: string }): boolean
  querySymbols(args: { projectPath: string; query: string; opts: SymbolSearchOptions }): SymbolHit[]
  indexSessionMessage(args: IndexedMessage): void
  searchSessions(args: { query: string; opts: SessionSearchOptions }): SessionSearchHit[]
  getSessionMessages(args: { sessionId: string; limit?: number }): SessionSearchHit[]
  deleteSession(args: { sessionId: string }): void
  moveMessages(args: { sessionId: string; left: LeftMessage[]; returned: string[] }): void
}

export type IndexerMethod = keyof IndexerMethods
export type ArgsOf<Method extends IndexerMethod> = Parameters<IndexerMethods[Method]>[0]
export type ResultOf<Method extends IndexerMethod> = Awaited<ReturnType<IndexerMethods[Method]>>

export interface IndexerRequest {
  id: number
  method: IndexerMethod
  args: ArgsOf<IndexerMethod>
}

export type IndexerReply = { id: number } & ({ ok: true; result: unknown } | { ok: false; error: string })

/** One worker thread of the indexer, from its start to its end. Every request ends: answered, late, or orphaned. */
import { Worker } from 'node:worker_threads'
import { errorText } from '@larkspan/core/result.ts'
import type {
  ArgsOf,
  IndexerContext,
  IndexerMethod,
  IndexerReply,
  IndexerRequest,
  ResultOf,
} from './protocol.ts'

const REQUEST_TIMEOUT_MS = 30_000

export class IndexerProxy {
  readonly #worker: Worker
  readonly #pending = new Map<number, (reply: IndexerReply) => void>()
  #lastId = 0
  hasEnded = false

  constructor(context: IndexerContext) {
    const env = { ...process.env, PELORAND_INDEXER_CTX: JSON.stringify(context) }
    this.#worker = new Worker(new URL('./worker/indexerWorker.ts', import.meta.url), { env })
      .on('message', (reply: IndexerReply) => this.#pending.get(reply.id)?.(reply))
      .on('error', (error) => console.error('[indexer] worker error:', errorText(error)))
      .on('exit', () => this.#end('索引进程已退出'))
    this.#worker.unref()
  }

  /** What is asked before the worker listens waits in its queue. */
  request<Method extends IndexerMethod>(method: Method, args: ArgsOf<Method>): Promise<ResultOf<Method>> {
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      this.#worker.postMessage({ id, method, args } satisfies IndexerRequest)
      const timer = setTimeout(() => this.#fail(id, `索引请求超时: ${method}`), REQUEST_TIMEOUT_MS)
      this.#pending.set(id, (reply) => {
        clearTimeout(timer)
        this.#pending.delete(id)
        if (reply.ok) resolve(reply.result as ResultOf<Method>)
        else reject(new Error(reply.error))
      })
    })
  }

  async stop(): Promise<void> {
    this.#end('索引进程已关闭')
    await this.#worker.terminate()
  }

  #end(reason: string): void {
    this.hasEnded = true
    for (const id of this.#pending.keys()) this.#fail(id, reason)
  }

  #fail(id: number, error: string): void {
    this.#pending.get(id)?.({ id, ok: false, error })
  }
}

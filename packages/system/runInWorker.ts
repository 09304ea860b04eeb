/** Work on a stranger's data, in a thread of its own: data built to exhaust a parser then costs only that thread. */
import { Worker } from 'node:worker_threads'
import { fieldsOf } from '@larkspan/core/json/jsonFields.ts'
import { unlessAborted } from './unlessAborted.ts'

const MEMORY_LIMIT_MB = 512
const MEMORY_CHECK_MS = 100

/**
 * Runs a script that finds its input in `workerData` and posts one message, and gives that message. Rejects with what
 * the script throws, when it passes its time or its memory, and with the signal's reason.
 */
export async function runInWorker<Answer>(
  script: URL,
  input: unknown,
  { signal, timeoutMs }: { signal: AbortSignal; timeoutMs: number },
): Promise<Answer> {
  signal.throwIfAborted()
  const resourceLimits = { maxOldGenerationSizeMb: MEMORY_LIMIT_MB }
  const worker = new Worker(script, { workerData: input, resourceLimits })
  const { promise: answer, resolve, reject } = Promise.withResolvers<Answer>()
  const fail = (reason: string) => reject(new Error(reason))
  worker
    .on('message', resolve)
    .on('error', (error) => fail(messageOf(error)))
    .on('exit', () => fail('The worker ended without an answer'))
  const timer = setTimeout(fail, timeoutMs, `No result after ${timeoutMs / 1000} s`)
  // The limit above counts objects only, not the buffers into which something is unpacked.
  const memoryCheck = setInterval(async () => {
    const heap = await worker.getHeapStatistics().catch(() => undefined) // it has just ended
    if (heap && heap.external_memory > MEMORY_LIMIT_MB * 2 ** 20)
      fail(`Needs more than ${MEMORY_LIMIT_MB} MB`)
  }, MEMORY_CHECK_MS)
  try {
    return await unlessAborted(answer, signal)
  } finally {
    clearTimeout(timer)
    clearInterval(memoryCheck)
    void worker.terminate()
  }
}

/** A library's own kind of exception arrives from the thread as a plain record. */
const messageOf = (error: unknown) => String(fieldsOf(error).message ?? error)

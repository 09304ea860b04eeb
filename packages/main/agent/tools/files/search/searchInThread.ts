/**
 * Runs a search in a thread of its own, so that no pattern and no slow disk holds the core process. The built-in
 * engine is by far the fastest, but `(\w+\s?)*;$` keeps it busy for years: then its thread is ended, and a careful
 * search takes over.
 */
import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'
import { say } from '../../../../base/say.ts'
import type { SearchAnswer, SearchJob, SearchRequest } from './protocol.ts'

/** How long the pattern may take for one text. */
const PATIENCE_MS = { quick: 250, careful: 2000 }
/** Starting a thread takes as long as searching thousands of files, and a model's searches come in runs. */
const KEPT_MS = 5 * 60_000

let spare: { worker: Worker; expiry: NodeJS.Timeout } | undefined

/** Rejects for a pattern that is too much even for the careful search, and with the signal's reason. */
export async function searchInThread(job: SearchJob, signal: AbortSignal): Promise<SearchAnswer> {
  const answer = (await unlessStuck(job, false, signal)) ?? (await unlessStuck(job, true, signal))
  if (!answer) throw new Error(say('searchFiles.tooExpensive'))
  return answer
}

async function unlessStuck(
  job: SearchJob,
  isCareful: boolean,
  signal: AbortSignal,
): Promise<SearchAnswer | undefined> {
  signal.throwIfAborted()
  const worker = takeSpare() ?? new Worker(new URL('./searchWorker.ts', import.meta.url))
  const attempt = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT))
  const stuck = Promise.withResolvers<[undefined]>()
  let lastSeen = 0
  const watch = setInterval(
    () => {
      const seen = Atomics.load(attempt, 0)
      if (seen !== 0 && seen === lastSeen) stuck.resolve([undefined])
      lastSeen = seen
    },
    PATIENCE_MS[isCareful ? 'careful' : 'quick'],
  )

  let answer: SearchAnswer | undefined
  try {
    worker.postMessage({ ...job, isCareful, attempt } satisfies SearchRequest)
    answer = (await unlessAborted(Promise.race([once(worker, 'message'), stuck.promise]), signal))[0]
    return answer
  } finally {
    clearInterval(watch)
    if (answer && !spare) keep(worker)
    else void worker.terminate()
  }
}

function keep(worker: Worker): void {
  worker.unref()
  spare = { worker, expiry: setTimeout(() => takeSpare()?.terminate(), KEPT_MS).unref() }
}

function takeSpare(): Worker | undefined {
  const taken = spare
  spare = undefined
  clearTimeout(taken?.expiry)
  return taken?.worker
}

/** HTML is parsed in a worker only: a page of 50 KB can be built to fill any memory. */
import { runInWorker } from '@larkspan/system/runInWorker.ts'
import type { HtmlJob, HtmlReaders } from './htmlWorker.ts'

/** Half the time of a whole call, so that there is some left to answer without the worker. */
const PARSE_LIMIT_MS = 15_000

/** Rejects when the page is too much for the worker, and with the signal's reason. */
export function readHtml<Reader extends keyof HtmlReaders>(
  reader: Reader,
  html: string,
  baseUrl: string,
  signal: AbortSignal,
): Promise<ReturnType<HtmlReaders[Reader]>> {
  const job: HtmlJob = { reader, html, baseUrl }
  return runInWorker(new URL('./htmlWorker.ts', import.meta.url), job, { signal, timeoutMs: PARSE_LIMIT_MS })
}

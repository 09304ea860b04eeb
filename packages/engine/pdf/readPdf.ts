/** The content of a PDF. It is opened in a worker only, so that no document can hold or end the core process. */
import { runInWorker } from '@larkspan/system/runInWorker.ts'

const READ_LIMIT_MS = 120_000

export interface PdfJob {
  bytes: Uint8Array
  /** The first and the last page to read; all when absent. */
  pages?: [number, number]
}

export interface PdfContent {
  pageCount: number
  firstPage: number
  /** From the first page on, in reading order, without running heads and page numbers. */
  pageTexts: string[]
  /** There is next to no text. */
  isScanned: boolean
  /** As PNG: the figures of the first pages or, of a scan and of chosen pages, these pages themselves. */
  pictures: Uint8Array[]
  /** There may be more than these. */
  hasMorePictures: boolean
}

/** Rejects for a document that is damaged or locked, or too much for the worker. */
export const readPdf = (job: PdfJob, signal: AbortSignal): Promise<PdfContent> =>
  runInWorker(new URL('./pdfWorker.ts', import.meta.url), job, { signal, timeoutMs: READ_LIMIT_MS })

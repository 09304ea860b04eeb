/** The content of a PDF. It is opened in a worker only, so that no document can hold or end the core process. */
import { runInWorker } from '@larkspan/system/runInWorker.ts'

const READ_LIMIT_MS = 120_000

export interface PdfJob {
  bytes: Uint8Array
  /** How many pages of a scan to draw. */
  maxScanPages: number
}

export interface PdfContent {
  /** In reading order, without running heads and page numbers. */
  pageTexts: string[]
  /** There is next to no text. */
  isScanned: boolean
  /** As PNG: the figures of the first pages or, of a scan, these pages themselves. */
  pictures: Uint8Array[]
}

/** Rejects for a document that is damaged or locked, or too much for the worker. */
export const readPdf = (job: PdfJob, signal: AbortSignal): Promise<PdfContent> =>
  runInWorker(new URL('./pdfWorker.ts', import.meta.url), job, { signal, timeoutMs: READ_LIMIT_MS })

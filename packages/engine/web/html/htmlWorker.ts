/** The entry of the thread that reads one page. */
import { parentPort, workerData } from 'node:worker_threads'
import { htmlToMarkdown } from './htmlToMarkdown.ts'
import { readDuckDuckGo, readMojeek } from './resultPages.ts'

const readers = { markdown: htmlToMarkdown, DuckDuckGo: readDuckDuckGo, Mojeek: readMojeek }

export type HtmlReaders = typeof readers

export interface HtmlJob {
  reader: keyof HtmlReaders
  html: string
  baseUrl: string
}

const { reader, html, baseUrl }: HtmlJob = workerData
parentPort!.postMessage(readers[reader](html, baseUrl))

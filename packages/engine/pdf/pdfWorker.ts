/** The entry of the thread that reads one PDF. Its end releases the document. */
import { fileURLToPath } from 'node:url'
import { parentPort, workerData } from 'node:worker_threads'
import { getDocument, VerbosityLevel } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { extractFigures, type Pictures, renderPageToPng } from './pagePictures.ts'
import { readPageText } from './readPageText.ts'
import type { PdfContent, PdfJob } from './readPdf.ts'

const MIN_TEXT_CHARS = 40
const MAX_DRAWN_PAGES = 8

/** The library wants a slash at the end, on every system. */
const resource = (folder: string) =>
  `${fileURLToPath(new URL(folder, import.meta.resolve('pdfjs-dist/package.json')))}/`

const { bytes, pages }: PdfJob = workerData
const pdf = await getDocument({
  data: bytes,
  cMapUrl: resource('cmaps'),
  standardFontDataUrl: resource('standard_fonts'),
  wasmUrl: resource('wasm'),
  useSystemFonts: false,
  verbosity: VerbosityLevel.ERRORS,
}).promise

const pageCount = pdf.numPages
const [firstPage = 1, lastPage = pageCount] =
  pages?.map((page) => Math.min(Math.max(page, 1), pageCount)) ?? []
const pageTexts: string[] = []
for (let number = firstPage; number <= lastPage; number++)
  pageTexts.push(await readPageText(await pdf.getPage(number)))

const isScanned = pageCount > 0 && pageTexts.join('').length < MIN_TEXT_CHARS
const drawn = isScanned || pages ? await drawPages() : await extractFigures(pdf)
parentPort!.postMessage({ pageCount, firstPage, pageTexts, isScanned, ...drawn } satisfies PdfContent)

async function drawPages(): Promise<Pictures> {
  const pictures: Uint8Array[] = []
  const end = Math.min(lastPage + 1, firstPage + MAX_DRAWN_PAGES)
  for (let number = firstPage; number < end; number++)
    pictures.push(await renderPageToPng(await pdf.getPage(number)))
  return { pictures, hasMorePictures: end <= lastPage }
}

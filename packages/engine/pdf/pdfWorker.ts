/** The entry of the thread that reads one PDF. Its end releases the document. */
import { fileURLToPath } from 'node:url'
import { parentPort, workerData } from 'node:worker_threads'
import { getDocument, VerbosityLevel } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { extractFigures, renderPageToPng } from './pagePictures.ts'
import { readPageText } from './readPageText.ts'
import type { PdfContent, PdfJob } from './readPdf.ts'

const MIN_TEXT_CHARS = 40

/** The library wants a slash at the end, on every system. */
const resource = (folder: string) =>
  `${fileURLToPath(new URL(folder, import.meta.resolve('pdfjs-dist/package.json')))}/`

const { bytes, maxScanPages }: PdfJob = workerData
const pdf = await getDocument({
  data: bytes,
  cMapUrl: resource('cmaps'),
  standardFontDataUrl: resource('standard_fonts'),
  wasmUrl: resource('wasm'),
  useSystemFonts: false,
  verbosity: VerbosityLevel.ERRORS,
}).promise

const pageTexts: string[] = []
for (let number = 1; number <= pdf.numPages; number++)
  pageTexts.push(await readPageText(await pdf.getPage(number)))

const isScanned = pdf.numPages > 0 && pageTexts.join('').length < MIN_TEXT_CHARS
const pictures = isScanned ? await drawFirstPages() : await extractFigures(pdf)
parentPort!.postMessage({ pageTexts, isScanned, pictures } satisfies PdfContent)

async function drawFirstPages(): Promise<Uint8Array[]> {
  const pages: Uint8Array[] = []
  for (let number = 1; number <= Math.min(pdf.numPages, maxScanPages); number++)
    pages.push(await renderPageToPng(await pdf.getPage(number)))
  return pages
}

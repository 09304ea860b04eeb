/** Pictures out of a PDF, as PNG: a whole page, or the figures in it. */
import { setTimeout as delay } from 'node:timers/promises'
import { errorText } from '@larkspan/core/result.ts'
import { createCanvas } from '@napi-rs/canvas'
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import { OPS } from 'pdfjs-dist/legacy/build/pdf.mjs'
import type { PdfContent } from './readPdf.ts'

const PAGE_SCALE = 2
const MAX_PAGE_SIDE_PX = 4000
const FIGURE_PAGES = 8
const FIGURES_PER_PAGE = 3
const ENOUGH_FIGURES = 6
/** Anything smaller is an icon or an ornament. */
const MIN_FIGURE_SIDE_PX = 48
const DECODE_LIMIT_MS = 5000
/** How many numbers pdfjs keeps of one. The rules, boxes and grounds of text and tables are no longer. */
const RECTANGLE_LENGTH = 13

export type Pictures = Pick<PdfContent, 'pictures' | 'hasMorePictures'>

interface Pixels {
  width: number
  height: number
  data?: Uint8Array | Uint8ClampedArray
}

export async function renderPageToPng(page: PDFPageProxy): Promise<Uint8Array> {
  const { width, height } = page.getViewport({ scale: 1 })
  const viewport = page.getViewport({
    scale: Math.min(PAGE_SCALE, MAX_PAGE_SIDE_PX / Math.max(width, height)),
  })
  const canvas = createCanvas(Math.ceil(viewport.width), Math.ceil(viewport.height))
  await page.render({ canvas, viewport, background: '#ffffff' }).promise
  page.cleanup()
  return canvas.encodeSync('png')
}

/** It never fails: the text is worth having without them. */
export async function extractFigures(pdf: PDFDocumentProxy): Promise<Pictures> {
  const pictures: Uint8Array[] = []
  const lastPage = Math.min(pdf.numPages, FIGURE_PAGES)
  let [number, isPageCut] = [1, false]
  for (; number <= lastPage && pictures.length < ENOUGH_FIGURES; number++) {
    try {
      const found = await extractPageImages(await pdf.getPage(number))
      pictures.push(...found.pictures)
      isPageCut ||= found.hasMorePictures
    } catch (error) {
      console.warn(`[pdf] the figures of page ${number} could not be read:`, errorText(error))
      isPageCut = true
    }
  }
  return { pictures, hasMorePictures: isPageCut || number <= pdf.numPages }
}

async function extractPageImages(page: PDFPageProxy): Promise<Pictures> {
  const { fnArray, argsArray } = await page.getOperatorList()
  const paintsImage = (operation: number) =>
    operation === OPS.paintImageXObject || operation === OPS.paintInlineImageXObject
  // Each is the name of an image, or the image itself.
  const painted = new Set<string | Pixels>(
    fnArray.flatMap((operation, index) => (paintsImage(operation) ? [argsArray[index][0]] : [])),
  )
  const pictures: Uint8Array[] = []
  // Most circuits are drawn of lines, and are no image.
  let hasMorePictures = fnArray.some(
    (operation, index) =>
      operation === OPS.constructPath && argsArray[index][1][0]?.length > RECTANGLE_LENGTH,
  )
  for (const image of painted) {
    const pixels = typeof image === 'string' ? await namedImage(page, image) : image
    if (pixels && Math.min(pixels.width, pixels.height) < MIN_FIGURE_SIDE_PX) continue
    const isFull = pictures.length === FIGURES_PER_PAGE
    const png = pixels && !isFull && toPng(pixels)
    if (png) pictures.push(png)
    else hasMorePictures = true
    if (isFull) break
  }
  page.cleanup()
  return { pictures, hasMorePictures }
}

function namedImage(page: PDFPageProxy, name: string): Promise<Pixels | null> {
  // What several pages share lies in a store of its own; asked for it, the page's would never answer.
  const store = name.startsWith('g_') ? page.commonObjs : page.objs
  return Promise.race([
    new Promise<Pixels | null>((take) => store.get(name, take)),
    delay(DECODE_LIMIT_MS, null),
  ])
}

/** Only RGB and RGBA are taken. */
function toPng({ width, height, data }: Pixels): Uint8Array | undefined {
  const count = width * height
  const channels = Math.min(4, (data?.length ?? 0) / count)
  if (!data || (channels !== 3 && channels !== 4)) return undefined
  const canvas = createCanvas(width, height)
  const context = canvas.getContext('2d')
  const image = context.createImageData(width, height)
  const rgba = image.data.fill(255)
  for (let pixel = 0; pixel < count; pixel++) {
    for (let channel = 0; channel < channels; channel++)
      rgba[pixel * 4 + channel] = data[pixel * channels + channel]!
  }
  context.putImageData(image, 0, 0)
  return canvas.encodeSync('png')
}

/**
 * The entry of the thread that makes a small JPEG, in Base64, of a picture, or one of each part of a long one. Any other
 * that is small already needs none.
 */
import { parentPort, workerData } from 'node:worker_threads'
import { createCanvas, loadImage } from '@napi-rs/canvas'

const MAX_SIDE_PX = 2048
const JPEG_QUALITY = 80
/** No screen is longer for its width, neither a phone's nor two monitors side by side. */
const MAX_TALLNESS = 2.5
const MAX_WIDENESS = 4
/** A line of text that is cut at the end of one part is whole in the next. */
const OVERLAP_PX = 100

const { bytes, isSmall } = workerData
const image = await loadImage(Buffer.from(bytes))
const { width, height } = image
const isWide = width > height
const [length, breadth] = isWide ? [width, height] : [height, width]
// Only for its shape, a copy of the whole would have less than half of its size.
const isLong = length > 2 * MAX_SIDE_PX && length > breadth * (isWide ? MAX_WIDENESS : MAX_TALLNESS)
const count = isLong ? Math.ceil(length / (1.5 * Math.max(MAX_SIDE_PX, breadth))) : isSmall ? 0 : 1
const jpegs = Array.from({ length: count }, (_, index) => {
  const start = Math.max(0, Math.round((length * index) / count) - OVERLAP_PX)
  const size = Math.round((length * (index + 1)) / count) - start
  return isWide ? toSmallJpeg(start, 0, size, height) : toSmallJpeg(0, start, width, size)
})
parentPort!.postMessage(jpegs)

function toSmallJpeg(x: number, y: number, width: number, height: number): string {
  const scale = Math.min(1, MAX_SIDE_PX / Math.max(width, height))
  const scaled = (side: number) => Math.max(1, Math.round(side * scale))
  const canvas = createCanvas(scaled(width), scaled(height))
  const context = canvas.getContext('2d')
  // JPEG would make black of what is transparent.
  context.fillStyle = '#ffffff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, x, y, width, height, 0, 0, canvas.width, canvas.height)
  return canvas.encodeSync('jpeg', JPEG_QUALITY).toString('base64')
}

/** The entry of the thread that makes a small JPEG, in Base64, of the bytes of a picture. */
import { parentPort, workerData } from 'node:worker_threads'
import { createCanvas, loadImage } from '@napi-rs/canvas'

const MAX_SIDE_PX = 2048
const JPEG_QUALITY = 80

const image = await loadImage(Buffer.from(workerData))
const scale = Math.min(1, MAX_SIDE_PX / Math.max(image.width, image.height))
const scaled = (side: number) => Math.max(1, Math.round(side * scale))
const canvas = createCanvas(scaled(image.width), scaled(image.height))
const context = canvas.getContext('2d')
// JPEG would make black of what is transparent.
context.fillStyle = '#ffffff'
context.fillRect(0, 0, canvas.width, canvas.height)
context.drawImage(image, 0, 0, canvas.width, canvas.height)
parentPort!.postMessage(canvas.encodeSync('jpeg', JPEG_QUALITY).toString('base64'))

/** A picture of the workspace for the page to show: only what is the image that its name promises. */
import { readFile } from 'node:fs/promises'
import { extname, resolve } from 'node:path'
import { statOf } from '@larkspan/system/lookAround.ts'
import { assertNoSymlinkEscape, within } from '@larkspan/system/pathGuard.ts'
import { say } from '../../base/say.ts'

const MAX_BYTES = 5 * 1024 * 1024

const JPEG = { type: 'image/jpeg', beginning: /^ffd8ff/ }
/** By extension: the content type, and the first bytes in hexadecimal. */
const FORMATS = new Map([
  ['.png', { type: 'image/png', beginning: /^89504e470d0a1a0a/ }],
  ['.jpg', JPEG],
  ['.jpeg', JPEG],
  ['.webp', { type: 'image/webp', beginning: /^52494646.{8}57454250/ }],
])

/** A relative path starts at `base`. Throws the reason for a refusal. */
export async function readImageDataUrl(path: string, base: string): Promise<string> {
  if (!path) throw new Error(say('image.noPath'))
  const file = resolve(base, path)
  if (!within(resolve(base), file)) throw new Error(say('image.outside'))
  assertNoSymlinkEscape(base, file)
  const format = FORMATS.get(extname(file).toLowerCase())
  if (!format) throw new Error(say('image.unsupported'))
  const found = statOf(file)
  if (!found?.isFile()) throw new Error(say('image.gone'))
  if (found.size > MAX_BYTES) throw new Error(say('image.tooLarge'))
  const bytes = await readFile(file)
  if (!format.beginning.test(bytes.toString('hex', 0, 12))) throw new Error(say('image.notAnImage'))
  return `data:${format.type};base64,${bytes.toString('base64')}`
}

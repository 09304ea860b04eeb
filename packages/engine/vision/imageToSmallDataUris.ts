/** A picture in a size that no service refuses and that costs few credits. A very long one is cut into parts. */
import { runInWorker } from '@larkspan/system/runInWorker.ts'

const MAX_UNCHANGED_BYTES = 700 * 1024
const SHRINK_LIMIT_MS = 30_000

/** Rejects for a big file that is no picture. A small one is called PNG whatever it is: the account looks inside. */
export async function imageToSmallDataUris(bytes: Uint8Array, signal: AbortSignal): Promise<string[]> {
  const isSmall = bytes.length <= MAX_UNCHANGED_BYTES
  const script = new URL('./shrinkWorker.ts', import.meta.url)
  const made = runInWorker<string[]>(script, { bytes, isSmall }, { signal, timeoutMs: SHRINK_LIMIT_MS })
  const jpegs = await (isSmall ? made.catch(() => []) : made)
  if (jpegs.length === 0) return [`data:image/png;base64,${Buffer.from(bytes).toString('base64')}`]
  return jpegs.map((jpeg) => `data:image/jpeg;base64,${jpeg}`)
}

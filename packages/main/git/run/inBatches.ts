const MAX_PATHS = 200
/** A command line on Windows ends at 32,767 characters. */
const MAX_CHARS = 24_000
/** What `literalPath`, quotes and a blank add to a path. */
const CHARS_AROUND_PATH = 17

/** Cuts a list of paths into lists that each fit one command line. */
export function inBatches(paths: readonly string[]): string[][] {
  const batches: string[][] = []
  let chars = 0
  for (const path of paths) {
    const batch = batches.at(-1)
    const size = path.length + CHARS_AROUND_PATH
    if (batch && batch.length < MAX_PATHS && chars + size <= MAX_CHARS) {
      batch.push(path)
      chars += size
    } else {
      batches.push([path])
      chars = size
    }
  }
  return batches
}

/** Long work on the disk that leaves the core process free to answer, and to see a Stop. */
import { setImmediate } from 'node:timers/promises'

/** Five tools may run side by side, and their slices add up. */
const SLICE_MS = 5

/** The items, with a pause whenever they and the work on them have taken a while. A Stop ends them early. */
export async function* paced<Item>(items: Iterable<Item>, signal?: AbortSignal): AsyncGenerator<Item> {
  let pauseAt = performance.now() + SLICE_MS
  for (const item of items) {
    if (performance.now() > pauseAt) {
      await setImmediate()
      pauseAt = performance.now() + SLICE_MS
    }
    if (signal?.aborted) return
    yield item
  }
}

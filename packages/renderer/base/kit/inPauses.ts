const PAUSE_MS = 500
/** Also while somebody types without a pause. */
const LONGEST_MS = 5_000

/** Answers what to call after each change: the work is done once no other has followed for a moment. */
export function inPauses(work: () => unknown): (pauseMs?: number) => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let dueBy: number | undefined
  return (pauseMs = PAUSE_MS) => {
    dueBy ??= Date.now() + LONGEST_MS
    clearTimeout(timer)
    timer = setTimeout(
      () => {
        dueBy = undefined
        work()
      },
      Math.min(pauseMs, dueBy - Date.now()),
    )
  }
}

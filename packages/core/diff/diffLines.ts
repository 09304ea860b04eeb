/** The one line diff, so that a hunk, a gutter mark and a diff on screen always agree. */

/** The most lines on either side that a caller may compare: time and memory grow with their product. */
export const MAX_DIFF_LINES = 800
/** The most characters on either side that a diff on screen shows. */
export const MAX_DIFF_CHARS = 20_000

/** A line that both sides have, that was removed, or that was added. Numbers count from 1. */
export type DiffLine =
  | { type: 'ctx'; beforeNo: number; afterNo: number; text: string }
  | { type: 'del'; beforeNo: number; afterNo?: undefined; text: string }
  | { type: 'add'; beforeNo?: undefined; afterNo: number; text: string }

/**
 * Every line of both sides once, in order, with as many in common as can be. Lines are compared exactly, so cut
 * them with `splitLines`. Of several equal lines the last is paired, and removed lines stand above added ones.
 */
export function diffLines(before: readonly string[], after: readonly string[]): DiffLine[] {
  const inCommon = countCommonLines(before, after)
  const backwards: DiffLine[] = []
  let beforeNo = before.length
  let afterNo = after.length
  while (beforeNo > 0 || afterNo > 0) {
    const old = before[beforeNo - 1]
    const fresh = after[afterNo - 1]
    if (old !== undefined && old === fresh) {
      backwards.push({ type: 'ctx', beforeNo: beforeNo--, afterNo: afterNo--, text: old })
    } else if (
      old !== undefined &&
      (fresh === undefined || inCommon(beforeNo - 1, afterNo) > inCommon(beforeNo, afterNo - 1))
    ) {
      backwards.push({ type: 'del', beforeNo: beforeNo--, text: old })
    } else {
      backwards.push({ type: 'add', afterNo: afterNo--, text: fresh ?? '' })
    }
  }
  return backwards.reverse()
}

/** Answers, for the first lines of each side, the length of their longest common subsequence. */
function countCommonLines(before: readonly string[], after: readonly string[]) {
  // Numbers are compared several times faster than texts.
  const idOf = new Map(before.map((line, index) => [line, index]))
  const [old, fresh] = [before.map((line) => idOf.get(line)), after.map((line) => idOf.get(line) ?? -1)]
  const width = after.length + 1
  const table = new Uint32Array((before.length + 1) * width)
  const inCommon = (beforeCount: number, afterCount: number) => table[beforeCount * width + afterCount] ?? 0
  for (let row = 1; row <= before.length; row++) {
    for (let column = 1; column <= after.length; column++) {
      table[row * width + column] =
        old[row - 1] === fresh[column - 1]
          ? inCommon(row - 1, column - 1) + 1
          : Math.max(inCommon(row - 1, column), inCommon(row, column - 1))
    }
  }
  return inCommon
}

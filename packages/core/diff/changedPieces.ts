import type { DiffLine } from './diffLines.ts'

/** The changed lines with three around each. What is near each other makes one piece. */
export function changedPieces(lines: DiffLine[]): DiffLine[][] {
  const isShown = (at: number) => lines.slice(Math.max(0, at - 3), at + 4).some(({ type }) => type !== 'ctx')
  const pieces: DiffLine[][] = []
  for (const [at, line] of lines.entries()) {
    if (!isShown(at)) continue
    if (at === 0 || !isShown(at - 1)) pieces.push([])
    pieces.at(-1)!.push(line)
  }
  return pieces
}

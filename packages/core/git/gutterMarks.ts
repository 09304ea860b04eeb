/** Which lines of the text in the editor differ from the last commit. */
import { diffLines, MAX_DIFF_LINES } from '../diff/diffLines.ts'
import { splitLines } from '../text/splitLines.ts'

export interface GutterMark {
  line: number
  /** "deleted" stands on the line above the lines that are gone. */
  kind: 'added' | 'modified' | 'deleted'
}

/** In the order of their lines, one at most for each. `tooLarge` says that the texts were not compared. */
export function computeGutterMarks(
  before: string,
  after: string,
): { marks: GutterMark[]; tooLarge: boolean } {
  const [old, fresh] = [editorLines(before), editorLines(after)]
  if (Math.max(old.length, fresh.length) > MAX_DIFF_LINES) return { marks: [], tooLarge: true }
  const kinds = new Map<number, GutterMark['kind']>()
  const diff = diffLines(old, fresh)
  let lineAbove = 1
  let replaces = false
  for (const [index, { type, afterNo }] of diff.entries()) {
    if (type === 'ctx') {
      lineAbove = afterNo
      replaces = false
    } else if (type === 'add') {
      kinds.set(afterNo, replaces ? 'modified' : 'added')
    } else {
      replaces = true
      const isLastOfItsGroup = (diff[index + 1]?.type ?? 'ctx') === 'ctx'
      if (isLastOfItsGroup) kinds.set(lineAbove, 'deleted')
    }
  }
  return { marks: [...kinds].map(([line, kind]) => ({ line, kind })), tooLarge: false }
}

/** A final line end closes the last line and begins no other. */
function editorLines(text: string): string[] {
  const lines = splitLines(text)
  return lines.at(-1) === '' ? lines.slice(0, -1) : lines
}

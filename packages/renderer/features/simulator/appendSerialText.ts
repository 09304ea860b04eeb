const MAX_LINES = 500
/** A sketch that never ends its line must not grow one for ever. */
const MAX_LINE_LENGTH = 2000

export interface SerialLines {
  /** The last one is in progress. */
  lines: string[]
  /** How many came before those. */
  dropped: number
}

/** LF, CR LF and a lone CR each end a line. A CR at the very end waits there, since its LF may still come. */
export function appendSerialText({ lines, dropped }: SerialLines, text: string): SerialLines {
  const added = (lines.at(-1) + text).split(/\r?\n|\r(?!$)/).flatMap(breakUp)
  const all = [...lines.slice(0, -1), ...added]
  return { lines: all.slice(-MAX_LINES), dropped: dropped + Math.max(0, all.length - MAX_LINES) }
}

const breakUp = (line: string) =>
  line.length > MAX_LINE_LENGTH ? line.match(new RegExp(`.{1,${MAX_LINE_LENGTH}}`, 'gsu'))! : line

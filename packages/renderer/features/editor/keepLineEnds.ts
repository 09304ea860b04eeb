/** Monaco knows one kind of line end in a text. A file that mixes them keeps its own wherever it was not edited. */

const LINE_END = /\r\n|\r|\n/g

export const hasMixedLineEnds = (text: string): boolean =>
  /\r(?!\n)/.test(text) || (text.includes('\r\n') && /(?<!\r)\n/.test(text))

/** `edited`, with the line ends of `original` above and below the lines that differ. */
export function keepLineEnds(original: string, edited: string): string {
  const [oldLines, newLines] = [original.split(LINE_END), edited.split(LINE_END)]
  const [oldEnds, newEnds] = [original.match(LINE_END) ?? [], edited.match(LINE_END) ?? []]
  const shared = Math.min(oldEnds.length, newEnds.length)
  let above = 0
  while (above < shared && oldLines[above] === newLines[above]) newEnds[above] = oldEnds[above++]!
  // From the bottom, a line end belongs to the line after it: so the edited line keeps its own too.
  for (let below = 1; below <= shared - above && oldLines.at(-below) === newLines.at(-below); below++)
    newEnds[newEnds.length - below] = oldEnds.at(-below)!
  // A lone CR before an empty line's LF would read as one line end.
  const endOf = (index: number) =>
    newEnds[index] === '\r' && newLines[index + 1] === '' && newEnds[index + 1] === '\n'
      ? '\n'
      : newEnds[index]
  return newLines.map((line, index) => line + (endOf(index) ?? '')).join('')
}

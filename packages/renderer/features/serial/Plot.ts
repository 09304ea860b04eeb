/** The plotter's numbers, a series for each column of the lines, and the range of values that is in view. */

export const MAX_POINTS = 500
/** Without line ends thousands of numbers come as one line, and the page would stand still. */
export const MAX_SERIES = 32
const MIN_HALF_RANGE = 0.001

export interface Range {
  yCenter: number
  halfRange: number
}

/** `words` when lines have come, but none that holds a number; `cut` while they hold more numbers than are plotted. */
export type PlotContent = 'nothing' | 'words' | 'numbers' | 'cut'

export class Plot {
  /** Oldest value first. */
  readonly series: number[][] = []
  #hasSkippedLine = false
  #isCut = false
  /** What the user has zoomed or dragged to. */
  #chosenRange: Range | undefined

  /** Takes the pieces of a line that are numbers, and nothing else. */
  addLine(line: string): void {
    const text = line.trim()
    if (!text) return
    const numbers = text
      .split(/[, \t]+/)
      .map(Number)
      .filter(Number.isFinite)
    this.#hasSkippedLine ||= numbers.length === 0
    this.#isCut = numbers.length > MAX_SERIES
    for (const [column, value] of numbers.slice(0, MAX_SERIES).entries()) {
      const values = (this.series[column] ??= [])
      if (values.push(value) > MAX_POINTS) values.shift()
    }
  }

  get content(): PlotContent {
    if (this.#isCut) return 'cut'
    if (this.series.length > 0) return 'numbers'
    return this.#hasSkippedLine ? 'words' : 'nothing'
  }

  get range(): Range {
    return this.#chosenRange ?? plotAutoRange(this.series)
  }

  /** The value at `fromTop`, a share of the plot's height, stays where it is. */
  zoom(factor: number, fromTop: number): void {
    const { yCenter, halfRange } = this.range
    const zoomed = Math.max(MIN_HALF_RANGE, halfRange * factor)
    this.#chosenRange = { yCenter: yCenter + (1 - 2 * fromTop) * (halfRange - zoomed), halfRange: zoomed }
  }

  /** For a drag downwards by a share of the plot's height. */
  pan(share: number): void {
    const { yCenter, halfRange } = this.range
    this.#chosenRange = { yCenter: yCenter - share * halfRange, halfRange }
  }

  resetRange(): void {
    this.#chosenRange = undefined
  }
}

function plotAutoRange(series: number[][]): Range {
  if (series.length === 0) return { yCenter: 0, halfRange: 10 }
  const min = Math.min(...series.map((values) => Math.min(...values)))
  const max = Math.max(...series.map((values) => Math.max(...values)))
  return { yCenter: (min + max) / 2, halfRange: min === max ? 1 : Math.max(MIN_HALF_RANGE, (max - min) / 2) }
}

import { NewestLines } from '@larkspan/core/text/NewestLines.ts'
import { t } from '../../base/i18n/text.ts'

/** A sketch that never ends its line must not grow one for ever. */
const MAX_LINE_LENGTH = 2000

export interface SerialLines {
  /** Each ends with its line break, but for one that is still coming. */
  lines: string[]
  /** The number of the first of them. */
  oldest: number
}

export class SerialLog {
  readonly #ended = new NewestLines()
  #begun = ''

  /** LF, CR LF and a lone CR each end a line. A CR at the very end waits there, since its LF may still come. */
  add(text: string): SerialLines {
    const lines = (this.#begun + text).split(/\r?\n|\r(?!$)/).flatMap(breakUp)
    this.#begun = lines.pop()!
    for (const line of lines) this.#ended.add(`${line}\n`)
    const shown = this.#ended.copy(`${t('monitor.olderDropped')}\n`)
    if (this.#begun) shown.push(this.#begun)
    return { lines: shown, oldest: this.#ended.dropped }
  }

  clear(): SerialLines {
    this.#begun = ''
    this.#ended.clear()
    return { lines: [], oldest: this.#ended.dropped }
  }
}

const breakUp = (line: string) =>
  line.length > MAX_LINE_LENGTH ? line.match(new RegExp(`.{1,${MAX_LINE_LENGTH}}`, 'gsu'))! : line

/**
 * Tries a model's pattern on lines without ever holding the core process. The built-in engine is the fastest, but
 * `(\w+\s?)*;$` keeps it busy for years. So it runs under a watchdog, and a linear engine takes over when it is stuck.
 */
import { setImmediate } from 'node:timers/promises'
import { createContext, Script } from 'node:vm'

const SLICE_MS = 20
const MAX_LINE_CHARS = 10_000
/** On a loaded machine a slice may pass without the process having run at all. */
const MAX_IDLE_SLICES = 20
const TOO_EXPENSIVE = '正则表达式过于复杂，无法在合理时间内完成匹配。请简化 pattern 后重试。'

type Engine = () => { test(line: string): boolean }

export interface MatchedText {
  /** None for a text that was ruled out as a whole. */
  lines: string[]
  indexes: Set<number>
}

export class LineMatcher {
  readonly #pattern: string
  readonly #literal: RegExp
  readonly #signal: AbortSignal
  /** Makes the expression anew for each slice, since the watchdog stops it in any state. Absent for plain text. */
  #engine: Engine | undefined
  #isLinear = false
  /** One try on a whole text spares cutting most texts into lines. A look-around would see into the next line. */
  #triesWholeTexts: boolean

  /** Letter case does not count. The pattern is always plain text too, and only that when it is no valid expression. */
  constructor(pattern: string, signal: AbortSignal) {
    this.#pattern = pattern
    this.#literal = new RegExp(RegExp.escape(pattern), 'i')
    this.#signal = signal
    this.#triesWholeTexts = !/\(\?<?[=!]/.test(pattern)
    const builtIn = () => new RegExp(pattern, 'im')
    if (/[\\^$.*+?()[{|]/.test(pattern) && succeeds(builtIn)) this.#engine = builtIn
  }

  /** In the order of the texts. After a Stop, the last ones are missing. */
  async match(texts: string[]): Promise<MatchedText[]> {
    const matched: MatchedText[] = []
    let [at, line] = [0, 0]
    const goOn = () => {
      const expression = this.#engine?.()
      const fits = (text: string) => this.#literal.test(text) || expression?.test(text)
      for (; at < texts.length; line = 0, at++) {
        const text = texts[at]!
        matched[at] ??= {
          lines: !this.#triesWholeTexts || fits(text) ? text.split(/\r?\n/) : [],
          indexes: new Set(),
        }
        for (const { lines, indexes } = matched[at]!; line < lines.length; line++) {
          if (fits(lines[line]!.slice(0, MAX_LINE_CHARS))) indexes.add(line)
        }
      }
    }

    if (!this.#engine) goOn()
    for (let idleSlices = 0; at < texts.length && !this.#signal.aborted; await setImmediate()) {
      const from = `${at}:${line}`
      if (endsInTime(goOn)) break
      idleSlices = from === `${at}:${line}` ? idleSlices + 1 : 0
      if (idleSlices > MAX_IDLE_SLICES) throw new Error(TOO_EXPENSIVE)
      if (!this.#isLinear) await this.#useLinearEngine()
    }
    return matched
  }

  /** It knows no look-around and no back-reference; such a pattern stays with the built-in one. */
  async #useLinearEngine(): Promise<void> {
    this.#triesWholeTexts = false
    await setImmediate()
    const { RE2JS } = await import('re2js')
    const linear = () => RE2JS.compile(this.#pattern, RE2JS.CASE_INSENSITIVE)
    this.#isLinear = succeeds(() => endsInTime(linear))
    if (this.#isLinear) this.#engine = linear
  }
}

/** False when the work throws, or says false itself. */
function succeeds(work: () => unknown): boolean {
  try {
    return work() !== false
  } catch {
    return false
  }
}

let watched: { context: { work?: () => unknown }; script: Script } | undefined

function endsInTime(work: () => unknown): boolean {
  watched ??= { context: createContext({}), script: new Script('work()') }
  watched.context.work = work
  try {
    watched.script.runInContext(watched.context, { timeout: SLICE_MS })
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ERR_SCRIPT_EXECUTION_TIMEOUT') return false
    throw error
  } finally {
    watched.context.work = undefined
  }
}

/** Takes a command line apart as its shell would: `sh`, or on Windows `cmd`. Nothing here throws, whatever the text. */
import { Effort } from './Effort.ts'

export interface Word {
  /** Without its quotes. What only the shell knows stays as written: `$HOME/x`, `*.h`. */
  text: string
  /** With its quotes, but without what stands in them. An option is one in quotes too, so it has none. */
  shown: string
  /** The commands of its substitutions, each a list of its own. */
  inner: Token[][]
}

export const asWord = (text: string): Word => ({ text, shown: text, inner: [] })

export type Token =
  | ({ kind: 'word' } & Word)
  /** The document is the text that stands in the line itself. */
  | { kind: 'redirect'; sign: string; target: Word; document?: string }
  /** Whatever ends a command, or a bracket. */
  | { kind: 'end'; sign: string }

export type Redirect = Extract<Token, { kind: 'redirect' }>

const BLANK = { posix: /(?:[^\S\n]|\\\r?\n|(?<![^\s;&|(])#.*)+/y, windows: /[^\S\n]+/y }
const PLAIN = { posix: /[^\s\\"'`$&|;()<>]+/y, windows: /[^\s"^&|;()<>]+/y }
const REDIRECT = /(?:\d+|&)?(?:>>?[|&]?|<<<|<<-?|<[&>]?)(?!\()/y
const OPTION = /^(?:-[\w-]+|\/\w+)$/
/** What stands between the signs that mean something in quotes. */
const PLAIN_IN_QUOTES = /[^\\"`$}]+/y
/** Deeper ones are read as if they stood side by side. */
const MAX_DEPTH = 50

export const scanCommandLine = (line: string, effort = new Effort(Infinity)): Token[] =>
  new Scanner(line, process.platform === 'win32' ? 'windows' : 'posix', effort).readCommands()

class Scanner {
  readonly #source: string
  readonly #shell: keyof typeof BLANK
  readonly #effort: Effort
  #at = 0
  #depth = 0
  /** Their texts begin on the next line. */
  #waiting: Redirect[] = []

  constructor(source: string, shell: keyof typeof BLANK, effort: Effort) {
    this.#source = effort.spend(source.length) ? source : ''
    this.#shell = shell
    this.#effort = effort
  }

  /** Up to the bracket that closes them, or to the end. */
  readCommands(isInBrackets = false): Token[] {
    const tokens: Token[] = []
    let open = 0
    while (this.#at < this.#source.length) {
      if (this.#take(BLANK[this.#shell])) continue
      const redirect = this.#take(REDIRECT)
      const sign = redirect || this.#take(/[&|;]+|[()\n]/y)
      if (redirect) tokens.push(this.#readRedirect(redirect))
      else if (!sign) tokens.push({ kind: 'word', ...this.#readWord() })
      else if (sign === ')' && isInBrackets && open === 0) break
      else {
        if (sign === '\n') this.#readDocuments()
        open += sign === '(' ? 1 : sign === ')' ? -1 : 0
        tokens.push({ kind: 'end', sign })
      }
    }
    return tokens
  }

  #readRedirect(sign: string): Redirect {
    this.#take(BLANK[this.#shell])
    const redirect: Redirect = { kind: 'redirect', sign, target: this.#readWord() }
    if (sign.includes('<<') && sign !== '<<<') this.#waiting.push(redirect)
    return redirect
  }

  #readDocuments(): void {
    for (const redirect of this.#waiting.splice(0)) {
      const { shown, inner } = redirect.target
      const end = redirect.target.text.replaceAll('\\', '')
      const lines: string[] = []
      while (this.#at < this.#source.length) {
        const line = this.#take(/[^\n]*\n?/y)
        if (line.trim() === end) break
        lines.push(line)
      }
      redirect.document = lines.join('')
      if (end === shown) inner.push(...this.#scannerOf(redirect.document).#readQuoted('').inner)
    }
  }

  #readWord(): Word {
    const word: Word = { text: '', shown: '', inner: [] }
    const add = (text: string, shown = text) => {
      word.text += text
      word.shown += shown
    }
    const start = this.#at
    while (this.#at < this.#source.length) {
      const plain = this.#take(PLAIN[this.#shell])
      if (plain) add(plain)
      else if (this.#take(/"/y)) {
        const { text, inner } = this.#readQuoted('"')
        add(text, '""')
        word.inner.push(...inner)
      } else if (this.#shell === 'windows') {
        const escaped = this.#take(/\^[\s\S]?/y)
        if (!escaped) break
        add(escaped.slice(1), escaped)
      } else {
        const escaped = this.#take(/\\[\s\S]?/y)
        const literal = this.#take(/'[^']*'?/y)
        // A model that writes `src\main.ino` has Windows in mind.
        if (escaped) add(/\w/.test(escaped) ? escaped : escaped.slice(1), escaped)
        else if (literal) add(literal.replaceAll("'", ''), "''")
        else if (!this.#readSubstitution(word, /[$<>]\(|\$\{?/y)) break
      }
    }
    // Whatever it was, the next one must come further.
    if (this.#at === start) this.#at++
    if (OPTION.test(word.text)) word.shown = word.text
    return word
  }

  /** What the shell works out where quotes do not keep it from that. */
  #readSubstitution(word: Word, opening = /\$[({]?/y): boolean {
    const add = (text: string, ...inner: Token[][]) => {
      word.text += text
      word.shown += text
      word.inner.push(...inner)
      return true
    }
    const ticked = this.#take(/`(?:\\[\s\S]|[^`\\])*`?/y)
    if (ticked) return add(ticked, this.#scannerOf(ticked.replace(/\\([`\\$])|`/g, '$1')).readCommands())
    const sum = this.#take(/\$\(\((?:[^()]|\([^()]*\))*\)\)/y)
    if (sum) return add(sum, ...this.#scannerOf(sum.slice(3)).#readQuoted('').inner)
    const sign = this.#take(opening)
    if (!sign) return false
    add(sign)
    if (sign === '$') return true

    if (this.#depth === MAX_DEPTH) this.#at--
    else {
      this.#depth++
      const body = sign === '${' ? this.#readQuoted('}') : { text: '', inner: [this.readCommands(true)] }
      add(body.text + (sign === '${' ? '}' : ')'), ...body.inner)
      this.#depth--
    }
    return true
  }

  /** Up to the sign that ends it. */
  #readQuoted(end: string): Word {
    const word: Word = { text: '', shown: '', inner: [] }
    const isPosix = this.#shell === 'posix'
    while (this.#at < this.#source.length) {
      if (end && this.#source[this.#at] === end) {
        this.#at++
        break
      }
      const escaped = isPosix && this.#take(/\\[\s\S]/y)
      if (escaped) word.text += /["\\$`]/.test(escaped[1]!) ? escaped[1] : escaped
      else if (!isPosix || !this.#readSubstitution(word))
        word.text += this.#take(PLAIN_IN_QUOTES) || this.#source[this.#at++]
    }
    return word
  }

  /** For a text that stands in this one. */
  #scannerOf(text: string): Scanner {
    return new Scanner(text, this.#shell, this.#effort)
  }

  /** What stands here and fits the pattern, or nothing. */
  #take(pattern: RegExp): string {
    const start = this.#at
    pattern.lastIndex = start
    if (pattern.test(this.#source)) this.#at = pattern.lastIndex
    return this.#source.slice(start, this.#at)
  }
}

/** The one reader of options: it knows `-d ../x`, `-d../x`, `--directory ../x` and `--directory=../x`. */
import type { Word } from './scanCommandLine.ts'

/** What a program is given, told apart into options and what they are for. */
export interface Call {
  /** All of it, as given. */
  words: readonly Word[]
  /** What is neither an option nor the value of one. */
  operands: string[]
  /** Whether one of these options is given. Of a long one its beginning is enough, as it is to most programs. */
  has(...names: string[]): boolean
  /** What is given with an option, whichever of its names is used. */
  values(name: string): string[]
  /** The operand of this number and all that follows it, options too: `make -j4` in `timeout 9 make -j4`. */
  from(number: number): readonly Word[]
}

export interface OptionNames {
  /** Those that take a value, each with its other names: `C,directory f,file`. One like `i?` has it in the same word or not at all. */
  valued?: string
  /** The first word may be options without a dash, as in `tar xzf a.tgz`. */
  beginsWithOptions?: boolean
}

interface Option {
  name: string
  value?: string
  /** The beginning of its name may stand for it. */
  mayBeCut?: boolean
}

/** `/y`, `/mir`, `/s/e` or `/d:01-31`, to the programs of Windows. */
const SLASH_OPTIONS = /^(?:\/[a-z?]+(?::[^/]*)?)+$/i

export function readCall(words: readonly Word[], { valued = '', beginsWithOptions }: OptionNames): Call {
  const names = valued.split(' ').map((group) => group.split(','))
  const namesOf = (name: string) => names.find((group) => group.includes(name)) ?? [name]
  const takesValue = (name: string) => names.some((group) => group.includes(name))
  const isWindows = process.platform === 'win32'
  const options: Option[] = []
  const operandsAt: number[] = []
  let isOver = false

  for (let at = 0; at < words.length; at++) {
    const { text } = words[at]!
    const next = () => words[++at]?.text
    const [, dashes, long = '', value] = /^(--?)([^=]+)(?:=(.*))?$/s.exec(text) ?? []
    if (isOver || text === '-') operandsAt.push(at)
    else if (text === '--') isOver = true
    else if (isWindows && SLASH_OPTIONS.test(text))
      for (const option of text.slice(1).split('/')) {
        const [name = '', given] = option.toLowerCase().split(/:(.*)/s)
        options.push({ name, value: given ?? (takesValue(`/${name}`) ? next() : undefined) })
      }
    else if (at === 0 && beginsWithOptions && /^\w+$/.test(text))
      for (const name of text) options.push({ name, value: takesValue(name) ? next() : undefined })
    else if (dashes === '--' || (long.length > 1 && takesValue(long))) {
      const isValued = names.some(
        (group) => !group[0]!.endsWith('?') && group.some((name) => name.length > 1 && name.startsWith(long)),
      )
      options.push({
        name: long,
        value: value ?? (isValued ? next() : undefined),
        mayBeCut: !takesValue(long),
      })
    } else if (dashes) {
      const letters = text.slice(1)
      for (let index = 0; index < letters.length; index++) {
        const name = letters[index]!
        const rest = letters.slice(index + 1)
        if (takesValue(name)) options.push({ name, value: rest || next() })
        else if (takesValue(`${name}?`)) options.push({ name, value: rest })
        else {
          options.push({ name })
          continue
        }
        break
      }
    } else operandsAt.push(at)
  }

  const isOneOf = (option: Option, wanted: string[]) =>
    wanted.some(
      (name) => name.replace('/', '') === option.name || (option.mayBeCut && name.startsWith(option.name)),
    )
  return {
    words,
    operands: operandsAt.map((at) => words[at]!.text),
    has: (...wanted) => options.some((option) => isOneOf(option, wanted)),
    values: (name) =>
      options.flatMap((option) => (isOneOf(option, namesOf(name)) ? (option.value ?? []) : [])),
    from: (number) => (number in operandsAt ? words.slice(operandsAt[number]) : []),
  }
}

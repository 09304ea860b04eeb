/** What a command line does, as far as the classifiers need it: which programs it starts, where, and with what. */
import { homedir, tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { Effort } from './Effort.ts'
import { type Redirect, scanCommandLine, type Token, type Word } from './scanCommandLine.ts'

export interface ShellCommand {
  /** In lower case with single blanks, and without what is quoted: `echo "rm -rf /"` deletes nothing. */
  text: string
  /** The program, then its arguments as it gets them. What only the shell knows stays as written: `$1`, `*.h`. */
  words: string[]
  /** Those among them that may become other names: `*.h`, but not `'[0-9]*'`, which is the program's own affair. */
  patterns: string[]
  /** The files that the shell lets it read, and those that it writes its output to. */
  inputs: string[]
  outputs: string[]
  /** It reads what another command prints, or what stands in the line itself. */
  isFed: boolean
  /** Where it may run: a `cd` to a folder that is not there yet can fail. None when nobody has said where the line runs. */
  folders: string[]
  /** The full path that a word means there. None either where that would take too much effort. */
  locate(word: string): string | undefined
}

interface Place {
  folders: string[]
  /** Those that the line itself has set. */
  variables: Record<string, string>
  /** One for the whole line. */
  effort: Effort
}

type Start = Pick<ShellCommand, 'inputs' | 'outputs' | 'isFed'> & { words: Word[]; place: Place }

/** What may stand before a program, and is none that takes options. */
const PREFIX = /^(?:[{!@]|if|\/i|then|elif|else|while|until|do|not|(?:(?!==)\S)*==\S*)$/i
const ASSIGNMENT = /^(\w+)(?:\[[^\]]*\])?\+?=(.*)$/s
/** In any other folder, a program of a known name may be another one. */
const USUAL_PLACE = /^(?:[@'!]|\\|(?:\/usr(?:\/local)?)?\/s?bin\/)|\.exe$/gi
const SHELL = /^(?:.*\/)?(?:ba|z|k|da|a)?sh$/

/** These start the program that follows: their options that take a value, and how many words still come before it. */
const LAUNCHERS = new Map<string, readonly [valued: RegExp, words: number]>([
  ['sudo', [/^-[ugpCTDRhr]$/, 0]],
  ['doas', [/^-[uC]$/, 0]],
  ['env', [/^-[uC]$/, 0]],
  ['exec', [/^-a$/, 0]],
  ['command', [/^-v$/i, 0]],
  ...['builtin', 'nohup', 'busybox', 'setsid', 'call'].map((name) => [name, [/^$/, 0]] as const),
  ['nice', [/^-n$/, 0]],
  ['ionice', [/^-[cnp]$/, 0]],
  ['time', [/^-[fo]$/, 0]],
  ['stdbuf', [/^-[ioe]$/, 0]],
  ['watch', [/^-n$/, 0]],
  ['parallel', [/^-[jIN]$/, 0]],
  ['xargs', [/^-[ILnPsdEa]$/, 0]],
  ['timeout', [/^-[ks]$/, 1]],
  ['flock', [/^-[wE]$/, 1]],
  // Of Windows: `start /b del x`, `if exist x del x`.
  ['start', [/^$/, 0]],
  ['wsl', [/^-[du]$/, 0]],
  ['exist', [/^$/, 1]],
  ['defined', [/^$/, 1]],
  ['errorlevel', [/^$/, 1]],
])
/** One in the other. What more of them start is not looked for, but asked. */
const MAX_LAUNCHERS = 40
/** In characters to read. No shell takes more than some 130,000 in one line, but most lines are read twice. */
const MAX_EFFORT = 500_000
/** What it takes to judge one word in one folder. A command counts as one more. */
const WORD_EFFORT = 10
const SENT_BY_CURL = /^(?:-\w*[dF]|--(?:data|form|json)[\w-]*)$/
const GIT_OPTIONS = /^-[cC]$|^--(?:git-dir|work-tree|namespace)$/
const RUN_BY_GIT =
  /^(?:submodule foreach|bisect run|config \w+\.\S+|rebase (?:-x|--exec)|filter-branch --[a-z]+-filter)$/
const COMPARISON = /\b(if(?: \/i| not)* \S+) (?:equ|neq|lss|leq|gtr|geq) /gi
const VARIABLE = /\$\{(\w+):?-([^{}]*)\}|\$\{?(\w+)\}?|%(\w+)%/g

/** Of a line that takes too much effort, the last one is an `eval`: nobody can tell what else it runs. */
export function readCommands(line: string, folder?: string): ShellCommand[] {
  const readings = new Set<string>()
  // To some shells `$'it\'s'` is one text, to others the quote ends at the backslash.
  if (line.includes("$'")) readings.add(line.replaceAll("\\'", ''))
  if (process.platform === 'win32') readings.add(line.replace(COMPARISON, '$1=='))
  // `r\m` is `rm`, though a model that writes `src\main.ino` has Windows in mind.
  else readings.add(line.replace(/\\(?:\r?\n|(?=\w))/g, ''))
  readings.delete(line)
  const effort = new Effort(MAX_EFFORT)
  const place = { folders: folder ? [folder] : [], variables: {}, effort }
  const found = [...readings, line].flatMap((reading) => collect(scanCommandLine(reading, effort), place))
  return effort.isSpent ? [...found, describe(begin(place), 'eval', wordsOf('*'))] : found
}

/** A variable could hold the very line that is read with it, so those set before do not count in it. */
const collectFromText = (line: string, place: Place) =>
  collect(scanCommandLine(line, place.effort), { ...place, variables: {} })

const begin = (place: Place, isFed = false): Start => ({ words: [], inputs: [], outputs: [], isFed, place })

function collect(tokens: Token[], outside: Place, isFed = false): ShellCommand[] {
  const found: ShellCommand[] = []
  const left: Place[] = []
  let start = begin(outside, isFed)

  for (const token of [...tokens, { kind: 'end', sign: '' } as const]) {
    if (outside.effort.isSpent) break
    if (token.kind === 'end') {
      const programs = programsIn(start)
      found.push(...programs)
      let place = placeAfter(programs[0]?.words ?? start.words.map(({ text }) => text), start.place)
      if (token.sign === '(') left.push(place)
      if (token.sign === ')') place = left.pop() ?? place
      // A pipe may go on in the next line, or into a bracket.
      const isStillFed = start.isFed && start.words.length === 0 && /^[\n(]$/.test(token.sign)
      start = begin(place, isStillFed || /^\|&?$/.test(token.sign))
      continue
    }
    const word = token.kind === 'word' ? token : token.target
    const isWrittenTo = word.text.startsWith('>(')
    found.push(...word.inner.flatMap((inner) => collect(inner, start.place, isWrittenTo)))
    if (token.kind === 'word') start.words.push(inTemporaryFolder(token))
    else found.push(...noteRedirect(token, start))
  }
  return found
}

/** What `mktemp` makes is new, wherever the line stands. */
function inTemporaryFolder(word: Word): Word {
  const [[program, ...given] = [], ...others] = word.inner
  if (program?.kind !== 'word' || program.text !== 'mktemp') return word
  if (others.length > 0 || given.some(({ kind }) => kind === 'end')) return word
  return { ...word, text: word.text.replace(/\$\(\)|`.*`/, join(tmpdir(), 'new')) }
}

/** Answers the commands of a document that a shell will run as it would any other lines. */
function noteRedirect({ sign, target, document }: Redirect, start: Start): ShellCommand[] {
  if (sign.includes('<<')) start.isFed = true
  else if (/^\d*<&?$/.test(sign)) start.inputs.push(target.text)
  else if (!sign.endsWith('&') || !/^[\d-]/.test(target.text)) start.outputs.push(target.text)
  const isRun = document && start.words.some(({ text }) => SHELL.test(text))
  return isRun ? collect(scanCommandLine(document, start.place.effort), start.place) : []
}

/** The program that a command names, then those that it starts in its turn. */
function programsIn(start: Start, depth = 0): ShellCommand[] {
  const from = start.words.findIndex(({ text, shown }) => !PREFIX.test(shown) && !ASSIGNMENT.test(text))
  const [first, ...given] = from < 0 ? [] : ungluedFromProgram(start.words.slice(from))
  const { effort } = start.place
  if (!first) return start.outputs.length > 0 ? [describe(start, '', [])] : []
  const program = expand(first.text, start.place)
  const name = program.replace(USUAL_PLACE, '')
  if (depth === MAX_LAUNCHERS || effort.isSpent) return [describe(start, 'eval', given)]
  // What a variable holds is several words, unless it stands in quotes.
  if (program !== first.text && first.shown === first.text && /\s/.test(program.trim()))
    return programsIn({ ...start, words: [...wordsOf(program, effort), ...given] }, depth + 1)

  if (isWorkedOut(first)) return [describe(start, 'eval', given)]
  if (name.toLowerCase() === 'git') return programsOfGit(start, given, depth)
  const inner = runBy(name.toLowerCase(), given)
  return [describe(start, name, given), ...inner.flatMap((words) => startedBy({ ...start, words }, depth))]
}

/** What `$(curl -s x)` prints is run, as is what the shell makes of `{rm,x}`. Nobody minds `$(which python3)`. */
function isWorkedOut({ text, inner: [printing] }: Word): boolean {
  if (/^\{.*,|\$\{?IFS\b/.test(text)) return true
  const [program] = printing ?? []
  return /[`)]$/.test(text) && program?.kind === 'word' && !/^(?:which|command|type)$/.test(program.text)
}

const wordsOf = (line: string, effort?: Effort) =>
  scanCommandLine(line, effort).flatMap((token) => (token.kind === 'word' ? [token] : []))

/** `watch "make test"` is given a line, `watch make test` its words. */
function startedBy(start: Start, depth: number): ShellCommand[] {
  const [{ text } = { text: '' }, ...others] = start.words
  const isLine = others.length === 0 && /[\s;&|]/.test(text)
  return isLine ? collectFromText(text, start.place) : programsIn(start, depth + 1)
}

/** `cmd` wants no blank after the names of its own commands: `del/q x`, `cd..`. */
function ungluedFromProgram(words: Word[]): Word[] {
  if (process.platform !== 'win32') return words
  const glued = /^@?(del|erase|rd|rmdir|copy|move|cd|chdir)([./\\].*)$/i.exec(words[0]!.text)
  const parts = glued?.slice(1).map((text): Word => ({ text, shown: text, inner: [] }))
  return parts ? [...parts, ...words.slice(1)] : words
}

/** Some programs look for the names themselves, and do so in quotes too, but not in what `curl` is to send. */
function describe({ inputs, outputs, isFed, place }: Start, program: string, given: Word[]): ShellCommand {
  const findsNames = (at: number) =>
    program === 'curl' ? !SENT_BY_CURL.test(given[at - 1]?.text ?? '') : process.platform === 'win32'
  const isPattern = (word: Word, at: number) => /[*?[{]/.test(findsNames(at) ? word.text : word.shown)
  const shown = [program, ...given.map((word) => word.shown)].join(' ')
  place.effort.spend(shown.length + WORD_EFFORT * (2 + given.length) * (place.folders.length || 1))
  return {
    text: (shown + outputs.map((output) => `>${output}`).join('')).toLowerCase().replace(/\s+/g, ' '),
    words: [program, ...given.map((word) => word.text)],
    patterns: given.filter(isPattern).map((word) => word.text),
    inputs,
    outputs,
    isFed,
    folders: place.folders,
    locate: (word) => locate(word, place),
  }
}

/** Its own options stand before what it is to do, and may send it to another folder. */
function programsOfGit(start: Start, given: Word[], depth: number): ShellCommand[] {
  const call = afterOptions(given, GIT_OPTIONS)
  const options = given.slice(0, given.length - call.length)
  const aliases = options.filter(({ text }) => text.includes('=!'))
  const written = options.map(({ text }) => text).join('\n')
  const moves = written.matchAll(/(?:^|\n)(?:-C\n|--work-tree[=\n])([^\n]+)/g)
  const place = [...moves].reduce((from, [, folder]) => enter(folder!, from), start.place)
  const known = call.map((word, at) => ({
    ...word,
    text: expand(word.text, place),
    shown: at === 0 ? word.text : word.shown,
  }))
  return [
    describe({ ...start, place }, 'git', known),
    ...[...aliases.map(valueGiven), ...runByGit(call)].flatMap((words) =>
      startedBy({ ...start, place, words }, depth),
    ),
  ]
}

/** What it runs in every submodule, at every step of a search or a rebase, or later on, as a setting says. */
function runByGit(call: Word[]): Word[][] {
  const at = call.findIndex(({ text }) => RUN_BY_GIT.test(`${call[0]!.text} ${text}`))
  if (at < 0) return []
  const words = afterOptions(call.slice(at + 1), /^$/)
  return [call[at]!.text.startsWith('-') ? words.slice(0, 1) : words]
}

function afterOptions(words: Word[], valued: RegExp): Word[] {
  let at = 0
  while (/^-|^\/\w+$/.test(words[at]?.shown ?? '')) at += takesNext(words[at]!.text, valued) ? 2 : 1
  return words.slice(at)
}

/** Of `-0I` the last letter does, of `-I0` none: there the value is in the word. */
function takesNext(option: string, valued: RegExp): boolean {
  const letters = /^-\w+$/.test(option) ? [...option.slice(1)] : []
  const first = letters.findIndex((letter) => valued.test(`-${letter}`))
  return valued.test(option) || (first >= 0 && first === letters.length - 1)
}

function runBy(name: string, given: Word[]): Word[][] {
  if (name === 'find') return runByFind(given)
  if (name === 'trap') return [afterOptions(given, /^$/).slice(0, 1)]
  if (name === 'alias') return given.map(valueGiven)
  const [valued, count] = LAUNCHERS.get(name) ?? []
  if (!valued) return []
  // Windows gives the first text to the new window as its title.
  const title = name === 'start' ? given.find(({ shown }) => shown === '""') : undefined
  const words = given.filter((word) => word !== title)
  const started = afterOptions(words, valued).slice(count)
  return [name === 'xargs' ? [...started, ...wordsOf('*')] : started]
}

const valueGiven = (word: Word): Word[] => [{ ...word, text: word.text.replace(/^[\w.-]+=/, '') }]

/** Each up to the sign that ends it: whatever else stands before that is its own. */
function runByFind(words: Word[]): Word[][] {
  const found: Word[][] = []
  let open: Word[] | undefined
  for (const word of words) {
    if (open && /^[;+]$/.test(word.text)) open = undefined
    else if (open) open.push(word)
    else if (/^-(?:exec|ok)(?:dir)?$/.test(word.text)) found.push((open = []))
  }
  return found
}

function placeAfter([program = '', ...given]: string[], place: Place): Place {
  if (/^(?:cd|chdir|pushd)$/i.test(program))
    return enter(given.find((word) => !/^(?:-[LPe]|--|\/d)$/i.test(word)) ?? '~', place)
  // Of a loop the first round stands for all.
  const set = program === 'for' ? [`${given[0]}=${given[2]}`] : [program, ...given]
  const added = set.flatMap((word) => {
    const [, name, value] = ASSIGNMENT.exec(word) ?? []
    return name ? [[name, withValueBefore(name, value!, place)] as const] : []
  })
  if (added.length === 0) return place
  place.effort.spend(Object.keys(place.variables).length)
  return { ...place, variables: { ...place.variables, ...Object.fromEntries(added) } }
}

/** `R="$R -r"` adds to what it held. */
function withValueBefore(name: string, value: string, { variables, effort }: Place): string {
  const before = variables[name] ?? process.env[name] ?? ''
  const itself = new RegExp(String.raw`\$(?:${name}\b|\{${name}\})|%${name}%`, 'g')
  return value.replace(itself, () => (effort.spend(before.length) ? before : ''))
}

function enter(folder: string, place: Place): Place {
  const path = locate(folder, place)
  if (!path || !place.effort.spend(path.length + place.folders.length)) return place
  return { ...place, folders: isFolder(path) ? [path] : [path, ...place.folders] }
}

function locate(word: string, place: Place): string | undefined {
  const [folder] = place.folders
  const path = expand(word.replace(/^~(?=$|[\\/])/, homedir()), place)
  return folder && !place.effort.isSpent ? resolve(folder, path) : undefined
}

function expand(word: string, { folders: [folder], variables, effort }: Place): string {
  return word.replace(VARIABLE, (written, optional, otherwise, posix, windows) => {
    const name = optional ?? posix ?? windows
    const isHere = folder && /^(?:PWD|CD)$/.test(name)
    const value: string = isHere ? folder : (variables[name] ?? process.env[name] ?? otherwise ?? written)
    return effort.spend(value.length) ? value : written
  })
}

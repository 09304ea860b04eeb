/** What a command line does, as far as the classifiers need it: which programs it starts, where, and with what. */
import { homedir } from 'node:os'
import { resolve } from 'node:path'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { type Redirect, scanCommandLine, type Token, type Word } from './scanCommandLine.ts'

export interface ShellCommand {
  /** In lower case with single blanks, and without what is quoted: `echo "rm -rf /"` deletes nothing. */
  text: string
  /** The program, then its arguments as it gets them. What only the shell knows stays as written: `$1`, `*.h`. */
  words: string[]
  /** The files that the shell lets it read, and those that it writes its output to. */
  inputs: string[]
  outputs: string[]
  /** It reads what another command prints, or what stands in the line itself. */
  isFed: boolean
  /** Where it may run: a `cd` to a folder that is not there yet can fail. None when nobody has said where the line runs. */
  folders: string[]
  /** The full path that a word means there. */
  locate(word: string): string | undefined
}

interface Place {
  folders: string[]
  /** Those that the line itself has set. */
  variables: Record<string, string>
}

type Start = Pick<ShellCommand, 'inputs' | 'outputs' | 'isFed'> & { words: Word[]; place: Place }

/** What may stand before a program, and is none that takes options. */
const PREFIX = /^(?:[{!@]|if|then|elif|else|while|until|do|not|\S*==\S*)$/i
const ASSIGNMENT = /^(\w+)=(.*)$/s
/** In any other folder, a program of a known name may be another one. */
const USUAL_PLACE = /^(?:@|\\|(?:\/usr(?:\/local)?)?\/s?bin\/)|\.exe$/gi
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
/** One in the other. */
const MAX_LAUNCHERS = 40
const GIT_OPTIONS = /^-[cC]$|^--(?:git-dir|work-tree|namespace)$/
const VARIABLE = /\$\{?(\w+)\}?|%(\w+)%/g

export function readCommands(line: string, folder?: string): ShellCommand[] {
  // To some shells `$'it\'s'` is one text, to others the quote ends at the backslash.
  const readings = line.includes("$'") ? [line, line.replaceAll("\\'", '')] : [line]
  const place = { folders: folder ? [folder] : [], variables: {} }
  return readings.flatMap((reading) => collect(scanCommandLine(reading), place))
}

function collect(tokens: Token[], outside: Place): ShellCommand[] {
  const found: ShellCommand[] = []
  const left: Place[] = []
  const begin = (place: Place, isFed = false): Start => ({ words: [], inputs: [], outputs: [], isFed, place })
  let start = begin(outside)

  for (const token of [...tokens, { kind: 'end', sign: '' } as const]) {
    if (token.kind === 'end') {
      const programs = programsIn(start)
      found.push(...programs)
      let place = placeAfter(programs[0]?.words ?? start.words.map(({ text }) => text), start.place)
      if (token.sign === '(') left.push(place)
      if (token.sign === ')') place = left.pop() ?? place
      start = begin(place, /^\|&?$/.test(token.sign))
      continue
    }
    const word = token.kind === 'word' ? token : token.target
    found.push(...word.inner.flatMap((inner) => collect(inner, start.place)))
    if (token.kind === 'word') start.words.push(token)
    else found.push(...noteRedirect(token, start))
  }
  return found
}

/** Answers the commands of a document that a shell will run as it would any other lines. */
function noteRedirect({ sign, target, document }: Redirect, start: Start): ShellCommand[] {
  if (sign.includes('<<')) start.isFed = true
  else if (/^\d*<&?$/.test(sign)) start.inputs.push(target.text)
  else if (!sign.endsWith('&') || !/^[\d-]/.test(target.text)) start.outputs.push(target.text)
  const isRun = document && start.words.some(({ text }) => SHELL.test(text))
  return isRun ? collect(scanCommandLine(document), start.place) : []
}

/** The program that a command names, then those that it starts in its turn. */
function programsIn(start: Start, depth = 0): ShellCommand[] {
  const from = start.words.findIndex(({ text, shown }) => !PREFIX.test(shown) && !ASSIGNMENT.test(text))
  const [first, ...given] = from < 0 ? [] : ungluedFromProgram(start.words.slice(from))
  if (!first) return start.outputs.length > 0 ? [describe(start, '', [])] : []
  const name = expand(first.text, start.place).replace(USUAL_PLACE, '')
  if (name.toLowerCase() === 'git') return [describeGit(start, given)]
  if (name === 'trap') return collect(scanCommandLine(given[0]?.text ?? ''), start.place)

  if (depth === MAX_LAUNCHERS) return [describe(start, name, given)]
  const [valued, count] = LAUNCHERS.get(name.toLowerCase()) ?? []
  const inner = valued ? [afterOptions(given, valued).slice(count)] : name === 'find' ? runByFind(given) : []
  return [
    describe(start, name, given),
    ...inner.flatMap((words) => programsIn({ ...start, words }, depth + 1)),
  ]
}

/** `cmd` wants no blank after the names of its own commands: `del/q x`, `cd..`. */
function ungluedFromProgram(words: Word[]): Word[] {
  if (process.platform !== 'win32') return words
  const glued = /^@?(del|erase|rd|rmdir|copy|move|cd|chdir)([./\\].*)$/i.exec(words[0]!.text)
  const parts = glued?.slice(1).map((text): Word => ({ text, shown: text, inner: [] }))
  return parts ? [...parts, ...words.slice(1)] : words
}

function describe({ inputs, outputs, isFed, place }: Start, program: string, given: Word[]): ShellCommand {
  const shown = [program, ...given.map((word) => word.shown)].join(' ')
  return {
    text: (shown + outputs.map((output) => `>${output}`).join('')).toLowerCase().replace(/\s+/g, ' '),
    words: [program, ...given.map((word) => word.text)],
    inputs,
    outputs,
    isFed,
    folders: place.folders,
    locate: (word) => locate(word, place),
  }
}

/** Its own options stand before what it is to do, and may send it to another folder. */
function describeGit(start: Start, given: Word[]): ShellCommand {
  const call = afterOptions(given, GIT_OPTIONS)
  const options = given.slice(0, given.length - call.length).map(({ text }) => text)
  const [, folder] = /(?:^|\n)(?:-C\n|--work-tree[=\n])([^\n]+)/.exec(options.join('\n')) ?? []
  return describe({ ...start, place: folder ? enter(folder, start.place) : start.place }, 'git', call)
}

function afterOptions(words: Word[], valued: RegExp): Word[] {
  let at = 0
  while (/^-|^\/\w+$|^""$/.test(words[at]?.shown ?? '')) at += valued.test(words[at]!.text) ? 2 : 1
  return words.slice(at)
}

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
  const variables = { ...place.variables }
  for (const word of set) {
    const [, name, value] = ASSIGNMENT.exec(word) ?? []
    if (name) variables[name] = value!
  }
  return { ...place, variables }
}

function enter(folder: string, place: Place): Place {
  const path = locate(folder, place)
  if (!path) return place
  return { ...place, folders: isFolder(path) ? [path] : [path, ...place.folders] }
}

function locate(word: string, place: Place): string | undefined {
  const [folder] = place.folders
  return folder && resolve(folder, expand(word.replace(/^~(?=$|[\\/])/, homedir()), place))
}

function expand(word: string, { folders: [folder], variables }: Place): string {
  return word.replace(VARIABLE, (written, posix, windows) => {
    const name = posix ?? windows
    const isHere = folder && /^(?:PWD|CD)$/.test(name)
    return isHere ? folder : (variables[name] ?? process.env[name] ?? written)
  })
}

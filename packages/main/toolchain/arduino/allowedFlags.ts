/**
 * The flags of a stranger's folder that clangd may have: those that say how code is read. Many others make it write
 * files (`-MJ`, `-fmodules-cache-path`) or load programs, wherever their value points.
 */
import { resolve } from 'node:path'

const TAKES_A_FOLDER = /^-(I|isystem|iquote|idirafter|isysroot|-sysroot=?)(.*)$/s
const TAKES_A_NAME = /^-(D|U|x|include|imacros|target|-target=)(.*)$/s
const STANDS_ALONE =
  /^-(std=[\w+:]+|ansi|nostd(inc|inc\+\+|libinc)|m(?!llvm|lir|odule)[\w=.,+-]+|f(no-)?(exceptions|rtti|(un)?signed-char|short-enums))$/

/** Each as one word, so that none can become another's value. Folders are resolved from `directory`. */
export function allowedFlags(words: string[], directory: string): string[] {
  const flags: string[] = []
  for (let at = 0; at < words.length; at++) {
    const word = words[at]!
    const [, name, joined] = TAKES_A_FOLDER.exec(word) ?? TAKES_A_NAME.exec(word) ?? []
    const value = name && (joined || words[++at])
    if (!value) {
      if (STANDS_ALONE.test(word)) flags.push(word)
    } else if (TAKES_A_FOLDER.test(word)) flags.push(`-${spelt(name)}${resolve(directory, value)}`)
    else if (isPlainValue(name, value)) flags.push(`-${spelt(name)}${value}`)
  }
  return flags
}

/** The words of a command line or of a file of flags. A backslash escapes only a quote or a blank: paths have it too. */
export function splitFlags(line: string): string[] {
  const words = line.match(/(?:"(?:\\"|[^"])*"|'[^']*'|\\[" ]|\S)+/g) ?? []
  return words.map((word) =>
    word.replace(/\\([" ])|"((?:\\"|[^"])*)"|'([^']*)'/g, (_, escaped, double, single) => {
      return escaped ?? double?.replaceAll('\\"', '"') ?? single
    }),
  )
}

/** Newer versions of clang read further flags from a file named after the target, so a target is never a path. */
const isPlainValue = (name: string, value: string) =>
  name.includes('target') ? /^\w[\w.-]*$/.test(value) : !value.startsWith('-')

const spelt = (name: string) => ({ target: '-target=', '-sysroot': '-sysroot=' })[name] ?? name

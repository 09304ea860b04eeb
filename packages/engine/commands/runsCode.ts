import type { ShellCommand } from './readCommands.ts'

const INTERPRETERS = [
  { name: /^(?:powershell|pwsh)$/, codeFlag: /^-(?:c|command|e|ec|enc\w*)\b/ },
  {
    name: /^(?:python(?:3(?:\.\d+)?)?|py(?:\d+(?:\.\d+)?)?)$/,
    codeFlag: /^-[bdehiopqsuvx]*c/,
    moduleFlag: '-m',
  },
  { name: /^node(?:js)?$/, codeFlag: /^--?(?:[ep]+|eval|print)\b/ },
  { name: /^(?:(?:ba|z|k|da|a|fi)?sh|su|script)$/, codeFlag: /^-[a-z]*c\b/ },
  { name: /^(?:perl|ruby|php|lua|tsx|ts-node|osascript|rscript)$/, codeFlag: /^-(?:[a-z\d]*e|r|f)\b/ },
  { name: /^cmd$/, codeFlag: /^(?:\/\w)*\/[ckr]\b/ },
]
const SCRIPT_NAME = /^[^-].*\.[a-z]\w*$/
/** The file after one of these is loaded first; it is not the script. */
const PRELOAD_FLAGS = new Set(['-r', '--require', '--import', '--loader', '--env-file', '--rcfile'])

const TAKES_VALUE =
  /^-(?:[XWIO]|o|ex\w*|ep|w\w*|ver\w*|(?:in|out)\w*format|-(?:require|import|loader|env-file|rcfile))$/i
const INPUT = /^(?:-|\/dev\/(?:stdin|fd\/\d+))$/
/** In PowerShell any other words are code. */
const SCRIPT_CALL = /^(?:[&.] *)?\S+\.ps1\b(?!\S*?\.ps1\b)[^;|&\n]*$/i

/**
 * Whether a command gives code to an interpreter: among its own words, through a pipe or in a here-document. What comes to
 * a script or a module that it names is mere data.
 */
export function runsCode({ text, words: [program = '', ...given], isFed }: ShellCommand): boolean {
  const name = program.toLowerCase().replace(/^.*[\\/]/, '')
  if (name === 'eval' || runsInlineCode(text)) return true
  if (/^[gmn]?awk$/.test(name) && given.some((word) => /\bsystem *\(/.test(word))) return true
  if (!takesScript(name)) return false

  const script = scriptAmong(given)
  if (script?.startsWith('<(')) return true
  // Behind the script, `-Force` is no `-File`.
  if (/^(?:powershell|pwsh)$/.test(name) && script && !/^-f/i.test(given[given.indexOf(script) - 1] ?? ''))
    return !SCRIPT_CALL.test(script)
  const readsInput = !script || INPUT.test(script) || (given.includes('-s') && /sh$/.test(name))
  return isFed && readsInput && !given.some((word) => /^-m./.test(word))
}

/** The file that a command starts: `a.sh` both in `./a.sh` and in `sh a.sh`. */
export function startedFile({ words: [program = '', ...given] }: ShellCommand): string | undefined {
  return takesScript(program) ? scriptAmong(given) : program
}

const takesScript = (name: string) =>
  /^(?:source|\.)$/.test(name) || INTERPRETERS.some((interpreter) => interpreter.name.test(name))

const scriptAmong = (given: string[]) =>
  given.find((word, index) => !/^-.|^\/\w$/.test(word) && !TAKES_VALUE.test(given[index - 1] ?? ''))

/** Flags after a script's or a module's name are the script's own: `node server.js -p 3000` runs no inline code. */
function runsInlineCode(segment: string): boolean {
  const takingFlags = new Set<(typeof INTERPRETERS)[number]>()
  let previous = ''
  for (const word of segment.split(' ')) {
    for (const interpreter of takingFlags) {
      if (interpreter.codeFlag.test(word)) return true
      if (word === interpreter.moduleFlag || (SCRIPT_NAME.test(word) && !PRELOAD_FLAGS.has(previous)))
        takingFlags.delete(interpreter)
    }
    const program = word.replace(/^.*[\\/]|\.exe$/g, '')
    const named = INTERPRETERS.find(({ name }) => name.test(program))
    if (named) takingFlags.add(named)
    previous = word
  }
  return false
}

/** What kind of source a file is, by its name, and which functions a sketch defines. */

export const INO_EXTENSIONS = ['.ino', '.pde']
export const CPP_EXTENSIONS = ['.cpp', '.c', '.h', '.hpp', '.hh', '.cxx', '.cc']

/** The editor's languages; the first that lists an extension has it. */
const LANGUAGES: [language: string, extensions: string[]][] = [
  ['arduino-cpp', INO_EXTENSIONS],
  ['c', ['.c']],
  ['cpp', CPP_EXTENSIONS],
  ['javascript', ['.js', '.mjs', '.cjs']],
  ['typescript', ['.ts', '.tsx']],
  ['python', ['.py']],
  ['rust', ['.rs']],
  ['json', ['.json']],
  ['html', ['.html']],
  ['xml', ['.svg']],
  ['css', ['.css']],
  ['markdown', ['.md']],
]

const FUNCTION_HEAD = /^(?:[\w*&]+\s+)+(\w+)\s*\([^)]*\)(?:\s*const\b)?/gm

/** From the last dot on, in lower case; empty for a name without a dot. */
export const extensionOf = (fileName: string): string => /\.[^./\\]*$/.exec(fileName)?.[0].toLowerCase() ?? ''

export const isInoFile = (fileName: string): boolean => INO_EXTENSIONS.includes(extensionOf(fileName))

export const isCppFile = (fileName: string): boolean => CPP_EXTENSIONS.includes(extensionOf(fileName))

export function getLanguageForFile(fileName: string): string {
  const extension = extensionOf(fileName)
  return LANGUAGES.find(([, extensions]) => extensions.includes(extension))?.[0] ?? 'plaintext'
}

/**
 * A prototype for each function head that starts a line, but for `setup`, `loop` and names that begin with "_". For hosts
 * that build sketches without the Arduino CLI, which makes them itself.
 */
export function extractFunctionSignatures(code: string): string[] {
  return [...code.matchAll(FUNCTION_HEAD)]
    .filter(([, name]) => !/^(setup$|loop$|_)/.test(name!))
    .map(([head]) => `${head};`)
}

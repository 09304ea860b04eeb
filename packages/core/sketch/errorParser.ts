/** Reads the diagnostics of a GCC-style compiler and linker out of a build's output. */
import { baseName } from '../text/baseName.ts'
import type { CompileError } from '../types/build.ts'

// The file part is the shortest that fits, so the colon of a drive letter stays inside it.
const COMPILER_MESSAGE = /^(.+?):(\d+):(?:(\d+):)?\s*(fatal )?(error|warning|note):\s*(.+)/
const LINKER_MESSAGE = /undefined reference to|\(\.text\+0x[0-9a-f]+\)/i
const NOTES_OF_FIRST_ERROR = 3

/** The diagnostics of a build's output, in the order of its lines. Linker errors have no file and no line. */
export function parseCompileErrors(output: string): CompileError[] {
  return output.split('\n').flatMap((line) => parseLine(line) ?? [])
}

/** What is worth reading first: the errors, the first one followed by its notes; without errors, the warnings. */
export function extractRelevantErrors(errors: CompileError[]): CompileError[] {
  const [first, ...others] = ofCategory(errors, 'error')
  if (!first) return ofCategory(errors, 'warning')
  const notes = ofCategory(errors.slice(errors.indexOf(first)), 'note').slice(0, NOTES_OF_FIRST_ERROR)
  return [first, ...notes, ...others]
}

/** The diagnostics of one file, whatever folder the compiler saw it in. For hosts that show a file by itself. */
export function filterErrorsByFile(errors: CompileError[], filePath: string): CompileError[] {
  const name = fileName(filePath)
  return errors.filter((error) => fileName(error.file) === name)
}

export function ofCategory(errors: CompileError[], category: CompileError['category']): CompileError[] {
  return errors.filter((error) => error.category === category)
}

function parseLine(text: string): CompileError | null {
  const match = COMPILER_MESSAGE.exec(text)
  if (match) {
    const [, file = '', line, column = 0, fatal, category, message = ''] = match
    return {
      file: file.trim(),
      line: Number(line),
      column: Number(column),
      message: `${fatal ? '[FATAL] ' : ''}${message.trim()}`,
      category: category as CompileError['category'],
    }
  }
  if (!LINKER_MESSAGE.test(text)) return null
  return { file: '', line: 0, column: 0, message: text.trim(), category: 'error' }
}

const fileName = (path: string): string => baseName(path) || path

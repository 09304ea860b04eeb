/** What builds make is left out of a repository by its own `info/exclude`, without a `.gitignore` that the user has not written. */
import { appendFileSync, mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { textOf } from '@larkspan/system/lookAround.ts'
import { validateWithin } from '@larkspan/system/pathGuard.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { outputToExclude } from '../compilerOutput.ts'

/** Once written into every new repository, whatever the project was. It hid sources in that folder, too. */
const WHOLE_FOLDER = /^\/build\/\r?\n\/\.tmp_build\/(\r?\n|$)/gm

/** For a new repository. */
export function excludeOutput(root: string, file: string): void {
  const { rules } = outputToExclude(root)
  if (!rules) return
  mkdirSync(dirname(file), { recursive: true })
  appendFileSync(file, `\n${rules}`)
}

/** For one that has the rules of before. Answers whether it had; never throws. */
export function mendExclude(root: string, gitDir: string): boolean {
  const file = join(gitDir, 'info', 'exclude')
  const text = textOf(file) ?? ''
  const mended = text.replace(WHOLE_FOLDER, () => outputToExclude(root).rules)
  if (mended === text) return false
  try {
    writeStoredFile(validateWithin(gitDir, file), mended)
    return true
  } catch (error) {
    console.warn('[Git] What this repository leaves out stays as it was:', errorText(error))
    return false
  }
}

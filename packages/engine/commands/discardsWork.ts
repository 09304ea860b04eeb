import { existsSync } from 'node:fs'
import { resolve } from 'node:path'

/** What can be no branch: a folder, a pattern, a quoted name, or a file by its ending. `v1.2` and `1.x` are branches. */
const PATH = /^(?:\.{1,2}(?:\/|$)|[/:])|\/$|[*?"']|\.(?!x$)[a-z]\w*$/i
const REDIRECTION = /\d*[<>]+\s*\S*/g

/**
 * Whether a single git command throws away changes that no commit and no checkpoint holds. `checkout` takes a lone name
 * for a branch or for a file: it is a file when the folder has one.
 */
export function discardsWork(command: string, folder?: string): boolean {
  const [program = '', action, ...words] = command.replace(REDIRECTION, '').trim().split(/\s+/)
  if (!/^git(?:\.exe)?$/i.test(program)) return false
  const names = words.filter((word) => !word.startsWith('-'))
  // git takes the beginning of a long option for the whole.
  const has = (option: RegExp) => words.some((word) => option.test(word))
  const isForced = has(/^(?:-[a-z]*f|--(?:f|disc))/)
  const isFile = (name: string) => PATH.test(name) || (!!folder && existsSync(resolve(folder, name)))

  if (action === 'checkout') {
    const isForBranch = has(/^(?:-[bBtd]|--(?:orphan|track|detach))/)
    return isForced || (!isForBranch && (names.length > 1 || names.some(isFile)))
  }
  if (action === 'restore') return !has(/^(?:-S|--staged)$/) || has(/^(?:-W|--w)/)
  if (action === 'reset') return has(/^--(?:h|me)/)
  if (action === 'switch') return isForced
  if (action === 'rm') return isForced && !has(/^--cached$/)
  return action === 'stash' && /^(?:drop|clear)$/.test(names[0] ?? '')
}

import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import type { ShellCommand } from './readCommands.ts'

/** What can be no branch: a folder, a pattern, a name with blanks, or a file by its ending. `v1.2` and `1.x` are branches. */
const PATH = /^(?:\.{1,2}(?:\/|$)|[/:])|\/$|[*?\s]|^\{\}$|\.(?!x$)[a-z]\w*$/i

/**
 * Whether a git command throws away changes or commits that nothing else holds. `checkout` takes a lone name for a branch
 * or for a file: it is a file when the folder has one.
 */
export function discardsWork({ words: [program, action, ...words], folders }: ShellCommand): boolean {
  if (program !== 'git') return false
  const names = words.filter((word) => !word.startsWith('-'))
  // git takes the beginning of a long option for the whole.
  const has = (option: RegExp) => words.some((word) => option.test(word))
  const isForced = has(/^(?:-[a-z]*f|--(?:f|disc))/)
  const isFile = (name: string) =>
    PATH.test(name) || folders.some((folder) => existsSync(resolve(folder, name)))

  if (action === 'branch') return has(/^-[a-zA-Z]*[Df]|^--forc/)
  if (action === 'checkout') {
    const isForBranch = has(/^(?:-[bBtd]|--(?:orphan|track|detach))/)
    return isForced || (!isForBranch && (names.length > 1 || names.some(isFile)))
  }
  if (action === 'restore') return !has(/^(?:-S|--staged)$/) || has(/^(?:-W|--w)/)
  if (action === 'reset') return has(/^--(?:h|me)/)
  if (/^(?:switch|mv|submodule|checkout-index)$/.test(action!)) return isForced
  if (action === 'rm') return isForced && !has(/^--cached$/)
  if (action === 'worktree') return names[0] === 'remove' && isForced
  return action === 'stash' && /^(?:drop|clear)$/.test(names[0] ?? '')
}

/** After a rename the compiler often says only that the old name is gone. git knows the new one. */
import { cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import type { CompileError } from '@larkspan/core/types/build.ts'
import { readDiff } from '../../git/readDiff.ts'
import { lookSafely } from '../../git/repo/lookSafely.ts'
import { makeRunner } from '../../git/run/makeRunner.ts'
import { repoAt } from '../../git/run/repoAt.ts'

const MAX_CHARS = 3000
const MISSES_A_NAME = /^.*(?:\bdeclared|\bmember|does not name|undefined reference).*/
/** The last name between two quotes: `stop` of ‘void Motor::stop(int)’. */
const QUOTED_NAME = /(\w+)(?:\([^'’]*\))?['’]/g
/** What other files see. */
const HEADERS = [':/*.h', ':/*.hpp', ':/*.ino']

/** The changes since the last commit by which headers lost or got a name that the errors miss, unless `source` shows them. */
export async function renamesFor(errors: CompileError[], source: string, folder: string): Promise<string> {
  const messages = errors.flatMap(({ message }) => MISSES_A_NAME.exec(message) ?? [])
  const names = new Set(
    messages.flatMap((text) => Array.from(text.matchAll(QUOTED_NAME), ([, name]) => name)),
  )
  if (names.size === 0) return ''
  const git = await makeRunner()
  if (!git.ok) return ''
  const look = ['--unified=0', '--ignore-all-space', '--no-prefix', 'HEAD', '--', ...HEADERS]
  const { stdoutBytes } = await lookSafely(repoAt(git.runner, folder), ['diff', ...look])

  function isRename(hunk: string): boolean {
    const [before = [], after = []] = ['-', '+'].map((sign) =>
      hunk.split('\n').filter((line) => line.startsWith(sign)),
    )
    const [old, fresh] = [before, after].map((lines) => new Set(lines.join('\n').split(/\W+/)))
    const isNews = after.some((line) => !source.includes(line.slice(1).trim()))
    return before.length > 0 && isNews && [...names].some((name) => old!.has(name!) !== fresh!.has(name!))
  }
  const changes = readDiff(stdoutBytes).flatMap((part) => {
    const [head = '', ...hunks] = part.split(/^(?=@@ )/m)
    const [, file] = /^\+\+\+ (.*)/m.exec(head) ?? []
    return hunks.filter(isRename).map((hunk) => `${file}\n${hunk.trimEnd()}`)
  })
  return cutWithEllipsis(changes.join('\n'), MAX_CHARS)
}

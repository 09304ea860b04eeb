/** The prompt's line on a folder's repository: the branch, and what is not committed. */

import { withBudget } from '@larkspan/system/withBudget.ts'
import { lookSafely } from '../../git/repo/lookSafely.ts'
import { makeRunner } from '../../git/run/makeRunner.ts'
import { repoAt } from '../../git/run/repoAt.ts'

const TIMEOUT_MS = 1500
/** The user is waiting: after this the folder's last answer serves, where there is one. */
const PATIENCE_MS = 60
const REUSE_MS = 5000
/** Where there is no repository, or git is too slow, there will hardly be an answer a moment later. */
const REUSE_EMPTY_MS = 30_000
const MAX_ENTRIES = 8

let latest: { folder: string; line: Promise<string>; goodUntil: number } | undefined
let lastAnswer: { folder: string; line: string } | undefined

/** Empty outside a repository and whenever git fails. Callers that come close together share one answer. */
export function gitStateFor(folder: string): Promise<string> {
  if (latest?.folder === folder && Date.now() < latest.goodUntil) return latest.line
  const fresh = withBudget(readStatus(folder), TIMEOUT_MS)
    .catch(() => '')
    .then((status) => {
      const line = status ? describe(status) : ''
      lastAnswer = { folder, line }
      if (latest?.folder === folder)
        latest = {
          folder,
          line: Promise.resolve(line),
          goodUntil: Date.now() + (line ? REUSE_MS : REUSE_EMPTY_MS),
        }
      return line
    })
  const earlier = lastAnswer?.folder === folder ? lastAnswer.line : undefined
  const line = earlier === undefined ? fresh : withBudget(fresh, PATIENCE_MS).then((line) => line ?? earlier)
  latest = { folder, line, goodUntil: Date.now() + REUSE_MS }
  return line
}

async function readStatus(folder: string): Promise<string> {
  const git = await makeRunner()
  if (!git.ok) return ''
  const status = await lookSafely(repoAt(git.runner, folder), ['status', '--porcelain=v1', '--branch'])
  return status.ok ? status.stdout : ''
}

function describe(status: string): string {
  const [head = '', ...entries] = status.split('\n').filter(Boolean)
  const branch = /^## (?:No commits yet on )?(\S+)/.exec(head)?.[1] ?? '?'
  const changes =
    entries.length > 0 ? [`${entries.length} uncommitted`, ...entries.slice(0, MAX_ENTRIES)] : []
  return `- Git: ${[`branch: ${branch}`, ...changes].join('；')}`
}

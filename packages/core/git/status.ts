/** Reads the output of `git status --porcelain=v2 -z --branch`. */

export interface GitStatus {
  /** None while HEAD is detached. */
  branch: string | null
  /** None before the first commit. */
  oid: string | null
  upstream: string | null
  ahead: number
  behind: number
  entries: GitStatusEntry[]
}

export interface GitStatusEntry {
  /** From the repository's top level, with "/". */
  path: string
  /** Where a renamed or copied file came from. */
  origPath?: string
  /** git's letter for the staged change, and for the change that is not staged. */
  index: string | null
  worktree: string | null
  untracked: boolean
  unmerged: boolean
}

/** How many fields stand before the path of an ordinary, a renamed and an unmerged record. */
const FIELDS_BEFORE_PATH: Record<string, number> = { 1: 8, 2: 9, u: 10 }

export function emptyGitStatus(): GitStatus {
  return { branch: null, oid: null, upstream: null, ahead: 0, behind: 0, entries: [] }
}

export const isStaged = (entry: GitStatusEntry): boolean => !entry.unmerged && entry.index !== null
export const isUnstaged = (entry: GitStatusEntry): boolean => !entry.unmerged && entry.worktree !== null

/** Never fails: a record that is malformed, or of a kind that a newer git writes, is skipped. */
export function parseStatusV2(stdout: string): GitStatus {
  const status = emptyGitStatus()
  const records = stdout.split('\0').values()
  for (const record of records) {
    if (record.startsWith('# ')) {
      Object.assign(status, parseHeader(record))
      continue
    }
    const origPath = record.startsWith('2') ? records.next().value : undefined
    const entry = parseEntry(record)
    if (entry?.path) status.entries.push(origPath ? { ...entry, origPath } : entry)
  }
  return status
}

function parseHeader(record: string): Partial<GitStatus> {
  const [, key] = record.split(' ')
  const value = restAfter(record, 2) || null
  if (key === 'branch.oid') return { oid: value === '(initial)' ? null : value }
  if (key === 'branch.head') return { branch: value === '(detached)' ? null : value }
  if (key === 'branch.upstream') return { upstream: value }
  const counts = key === 'branch.ab' && value?.match(/^\+(\d+)\s+-(\d+)/)
  return counts ? { ahead: Number(counts[1]), behind: Number(counts[2]) } : {}
}

function parseEntry(record: string): GitStatusEntry | undefined {
  const kind = record.charAt(0)
  if (kind === '?') {
    return { path: record.slice(2), index: null, worktree: null, untracked: true, unmerged: false }
  }
  const fieldCount = FIELDS_BEFORE_PATH[kind]
  if (!fieldCount) return undefined
  return {
    path: restAfter(record, fieldCount),
    index: letterOf(record.charAt(2)),
    worktree: letterOf(record.charAt(3)),
    untracked: false,
    unmerged: kind === 'u',
  }
}

const letterOf = (code: string) => (code === '.' || code === ' ' ? null : code)
const restAfter = (record: string, fieldCount: number) => record.split(' ').slice(fieldCount).join(' ')

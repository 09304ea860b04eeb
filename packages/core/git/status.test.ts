import { expect, test } from 'vitest'
import { emptyGitStatus, type GitStatus, parseStatusV2 } from './status.ts'

const tracked = { untracked: false, unmerged: false }

const cases: [what: string, records: string[], status: Partial<GitStatus>][] = [
  ['no commit yet', ['# branch.oid (initial)', '# branch.head main'], { branch: 'main' }],
  ['a detached HEAD', ['# branch.oid abc', '# branch.head (detached)'], { oid: 'abc' }],
  [
    'an upstream',
    ['# branch.upstream origin/main', '# branch.ab +2 -1'],
    { upstream: 'origin/main', ahead: 2, behind: 1 },
  ],
  [
    'a rename is one entry, even from a name that reads like a record',
    ['2 R. N... 1 1 1 a b R100 new  name', '? old name', '? free name'],
    {
      entries: [
        { path: 'new  name', origPath: '? old name', index: 'R', worktree: null, ...tracked },
        { path: 'free name', index: null, worktree: null, untracked: true, unmerged: false },
      ],
    },
  ],
  [
    'what is cut short, ignored or unknown is skipped',
    ['1 MM N...', '! build', 'z new kind', 'u AA N... 1 1 1 1 a b c both.h'],
    { entries: [{ path: 'both.h', index: 'A', worktree: 'A', untracked: false, unmerged: true }] },
  ],
]
test.each(cases)('%s', (_, records, status) => {
  expect(parseStatusV2(`${records.join('\0')}\0`)).toEqual({ ...emptyGitStatus(), ...status })
})

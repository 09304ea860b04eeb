/** A repository's status in words and letters. */
import type { GitStatus, GitStatusEntry } from '@larkspan/core/git/status.ts'
import type { Translate } from '../../base/i18n/text.ts'
import type { NoteTone } from '../../base/kit/Note.tsx'

/** A hover text cannot scroll. */
const MAX_TOOLTIP_ENTRIES = 40

const TONES = {
  M: 'warning',
  T: 'warning',
  A: 'success',
  D: 'error',
  U: 'error',
  R: 'accent',
  C: 'accent',
} as const
const isKnownCode = (code: string | null): code is keyof typeof TONES => code !== null && code in TONES

export const branchName = ({ branch, oid }: GitStatus, t: Translate): string =>
  branch ?? t(oid ? 'git.panel.detached' : 'git.panel.noCommits')

/** Such as "↑2 ●3": commits ahead and behind, and changed files. */
export function statusCounts({ ahead, behind, entries }: GitStatus): string {
  const counts = Object.entries({ '↑': ahead, '↓': behind, '●': entries.length })
  return counts.flatMap(([sign, count]) => (count > 0 ? sign + count : [])).join(' ')
}

export const summarizeStatus = (status: GitStatus, t: Translate): string =>
  `${branchName(status, t)} ${statusCounts(status)}`.trimEnd()

export function statusTooltip(status: GitStatus, t: Translate): string {
  const { entries } = status
  const lines = entries
    .slice(0, MAX_TOOLTIP_ENTRIES)
    .map((entry) => `${entryBadge(entry, t).letter} ${entry.path}`)
  if (entries.length === 0) lines.push(t('git.panel.cleanTip'))
  if (entries.length > MAX_TOOLTIP_ENTRIES) lines.push('…')
  return [summarizeStatus(status, t), ...lines].join('\n')
}

export function entryBadge(
  entry: GitStatusEntry,
  t: Translate,
): { letter: string; tone: NoteTone; title: string } {
  if (entry.unmerged) return { letter: 'U', tone: 'error', title: t('git.changes.stateUnmerged') }
  if (entry.untracked) return { letter: 'U', tone: 'success', title: t('git.changes.stateUntracked') }
  const code = entry.worktree ?? entry.index
  if (!isKnownCode(code)) return { letter: '?', tone: 'muted', title: t('git.changes.stateNone') }
  const side = t(entry.worktree ? 'git.changes.sideUnstaged' : 'git.changes.sideStaged')
  const origin = entry.origPath ? t('git.changes.origPath', { path: entry.origPath }) : ''
  return { letter: code, tone: TONES[code], title: `${t(`git.changes.code${code}`)} · ${side}${origin}` }
}

import './changes.css'
import { type GitStatusEntry, isStaged, isUnstaged } from '@larkspan/core/git/status.ts'
import { TriangleAlert } from 'lucide-react'
import { useText } from '../../../base/i18n/text.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { ListSection } from '../../../base/kit/ListSection.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { RowsOnApproach } from '../../../base/kit/RowsOnApproach.tsx'
import { gitStore } from '../gitStore.ts'
import { type ChangeArea, ChangeRow, ROW_HEIGHT } from './ChangeRow.tsx'
import { stageAll, unstage } from './changeActions.ts'

const IS_IN: Record<ChangeArea, (entry: GitStatusEntry) => boolean> = {
  staged: isStaged,
  unstaged: isUnstaged,
  untracked: ({ untracked }) => untracked,
}

/** A file that was staged and then changed again stands in two groups; a conflicted one in none. */
export function GitChanges({ entries }: { entries: GitStatusEntry[] }) {
  const t = useText()
  const conflicts = entries.filter(({ unmerged }) => unmerged).length
  return (
    <div className="git-section git-changes ui-stack">
      {entries.length === 0 && <Note>{t('git.changes.clean')}</Note>}
      <ChangeGroup area="staged" entries={entries.filter(IS_IN.staged)} />
      <ChangeGroup area="unstaged" entries={entries.filter(IS_IN.unstaged)} />
      <ChangeGroup area="untracked" entries={entries.filter(IS_IN.untracked)} />
      {conflicts > 0 && (
        <Note tone="warning" icon={<TriangleAlert />}>
          {t('git.changes.conflictHint', { n: conflicts })}
        </Note>
      )}
    </div>
  )
}

function ChangeGroup({ area, entries }: { area: ChangeArea; entries: GitStatusEntry[] }) {
  const t = useText()
  const busy = gitStore((state) => state.busy)
  const moveAll = (
    <LinkButton
      disabled={busy}
      onClick={() => (area === 'staged' ? unstage(entries) : stageAll(IS_IN[area]))}
    >
      {t(area === 'staged' ? 'git.changes.unstageAll' : 'git.changes.stageAll')}
    </LinkButton>
  )
  return (
    <ListSection
      title={t(`git.changes.${area}`)}
      hint={t(`git.changes.${area}Hint`)}
      count={entries.length}
      action={moveAll}
    >
      <RowsOnApproach items={entries} rowHeight={ROW_HEIGHT} scroller=".side-view__scroll">
        {(entry) => <ChangeRow key={entry.path} area={area} {...entry} />}
      </RowsOnApproach>
    </ListSection>
  )
}

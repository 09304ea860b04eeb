import type { ConflictChoice, ConflictRegion } from '@larkspan/core/git/conflictMarkers.ts'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { joinClasses } from '../../../base/kit/joinClasses.ts'
import { Note } from '../../../base/kit/Note.tsx'
import { conflictRegionPreview } from './conflictRegionPreview.ts'

interface RegionCardProps {
  region: ConflictRegion
  /** What the side that is not the user's is called. */
  other: string
  choice?: ConflictChoice
  onChoose(choice: ConflictChoice): void
}

export function ConflictRegionCard({ region, other, choice, onChoose }: RegionCardProps) {
  const t = useText()
  const button = (value: ConflictChoice, label: string, tip: string) => (
    <Button size="sm" title={tip} aria-pressed={choice === value} onClick={() => onChoose(value)}>
      {label}
    </Button>
  )
  const side = (value: 'ours' | 'theirs', name: string) => (
    <div className={joinClasses('conflict-side', (choice === value || choice === 'both') && 'is-kept')}>
      <Note>{name}</Note>
      <pre>{conflictRegionPreview(region[value], t)}</pre>
    </div>
  )
  return (
    <div className="conflict-region ui-stack">
      <div className="conflict-region__choices">
        <Note>{t('git.conflict.lineAt', { n: region.startLine })}</Note>
        {button('ours', t('git.conflict.ours'), t('git.conflict.oursWith', { label: region.oursLabel }))}
        {button(
          'theirs',
          t('git.conflict.otherPhrase', { other }),
          t('git.conflict.theirsWith', { other, label: region.theirsLabel }),
        )}
        {button('both', t('git.conflict.both'), t('git.conflict.bothTip'))}
      </div>
      {side('ours', t('git.conflict.ours'))}
      {side('theirs', other)}
    </div>
  )
}

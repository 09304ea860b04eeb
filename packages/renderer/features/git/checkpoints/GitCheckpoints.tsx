import './checkpoints.css'
import type { CheckpointView } from '@larkspan/core/git/checkpoint.ts'
import { History } from 'lucide-react'
import { useText } from '../../../base/i18n/text.ts'
import { joinClasses } from '../../../base/kit/joinClasses.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { useNow } from '../../../base/kit/useNow.ts'
import { GitSection } from '../GitSection.tsx'
import { gitStore } from '../gitStore.ts'
import { recordSubtitle } from './checkpointTexts.ts'
import { RestorePreview } from './RestorePreview.tsx'
import { openRestore } from './restoreActions.ts'

export function GitCheckpoints() {
  const t = useText()
  const checkpoints = gitStore((state) => state.checkpoints)
  const notice = gitStore((state) => state.checkpointNotice)
  if (checkpoints.length === 0 && !notice) return null
  return (
    <GitSection
      icon={<History />}
      title={t('git.checkpoint.title')}
      count={t('git.checkpoint.count', { n: checkpoints.length })}
    >
      <CheckpointList checkpoints={checkpoints} />
      <Note tone={notice?.tone}>{notice?.text}</Note>
    </GitSection>
  )
}

function CheckpointList({ checkpoints }: { checkpoints: CheckpointView[] }) {
  const now = useNow()
  return (
    <div className="git-checkpoints__list">
      {checkpoints.map((record) => (
        <Checkpoint key={record.id} record={record} now={now} />
      ))}
    </div>
  )
}

function Checkpoint({ record, now }: { record: CheckpointView; now: number }) {
  const t = useText()
  const busy = gitStore((state) => state.checkpointBusy)
  const preview = gitStore(({ pendingRestore }) =>
    pendingRestore?.id === record.id ? pendingRestore.preview : null,
  )
  const Label = preview ? 'b' : 'span'
  return (
    <>
      <div className={joinClasses('checkpoint', record.kind === 'pre-restore' && 'is-undo')}>
        <Label className="ui-cut" title={record.label}>
          {record.label}
        </Label>
        <span className="ui-note">{recordSubtitle(record, now, t)}</span>
        {!preview && (
          <LinkButton
            isQuiet
            title={t('git.checkpoint.restoreTip')}
            disabled={busy}
            onClick={() => openRestore(record.id)}
          >
            {t('git.checkpoint.restore')}
          </LinkButton>
        )}
        <Note tone="warning">{record.warning}</Note>
      </div>
      {preview && <RestorePreview record={record} preview={preview} />}
    </>
  )
}

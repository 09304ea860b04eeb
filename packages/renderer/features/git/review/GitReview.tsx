import './review.css'
import type { ReviewApplyResult, TurnReview } from '@larkspan/core/git/review.ts'
import { Sparkles } from 'lucide-react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { turnStore } from '../../chat/turn/turnStore.ts'
import { GitSection } from '../GitSection.tsx'
import { gitStore } from '../gitStore.ts'
import { useOfferedReview } from './offeredReview.ts'
import { ReviewFileCard } from './ReviewFileCard.tsx'
import { applyAndStage, clearReview, keysOf, setKept } from './reviewActions.ts'

const MARK = <Sparkles className="ui-tone--accent" />

/** What the agent's last turn changed; after an apply, what of it could not be done. */
export function GitReview() {
  const review = useOfferedReview()
  const outcome = gitStore((state) => state.applyOutcome)
  const t = useText()
  if (review) return <Choice review={review} outcome={outcome} />
  return (
    outcome && (
      <GitSection icon={MARK} title={t('git.review.title')}>
        <Outcome outcome={outcome} />
        <div className="ui-actions">
          <LinkButton isQuiet onClick={clearReview}>
            {t('common.close')}
          </LinkButton>
        </div>
      </GitSection>
    )
  )
}

interface ChoiceProps {
  review: TurnReview
  /** Of the last try, when a change could not be found then. */
  outcome: ReviewApplyResult | null
}

function Choice({ review: { files, repoRoot }, outcome }: ChoiceProps) {
  const t = useText()
  const dropped = gitStore((state) => state.dropped)
  const busy = gitStore((state) => state.busy)
  const isAgentWorking = turnStore((state) => state.running !== undefined)
  const keys = keysOf(files)
  const kept = keys.filter((key) => !dropped.has(key)).length
  const hasWholeFile = files.some((file) => !file.binary && keysOf([file]).length === 0)
  const obstacle =
    (!repoRoot && t('git.review.notRepoReason')) ||
    (kept === 0 && !hasWholeFile && t('git.review.noneSelected')) ||
    (isAgentWorking && t('git.review.turnRunning'))
  const count = t('git.review.counts', { files: files.length, kept, total: keys.length })
  return (
    <GitSection className="git-review" icon={MARK} title={t('git.review.title')} count={count}>
      <div className="ui-actions git-review__all">
        <LinkButton onClick={() => setKept(keys, true)}>{t('git.review.selectAll')}</LinkButton>
        <LinkButton onClick={() => setKept(keys, false)}>{t('git.review.selectNone')}</LinkButton>
      </div>
      {!repoRoot && <Note tone="warning">{t('git.review.notRepo')}</Note>}
      {outcome && <Outcome outcome={outcome} />}
      <div className="git-review__files ui-stack">
        {files.map((file) => (
          <ReviewFileCard key={file.relPath} file={file} />
        ))}
      </div>
      <div className="ui-actions ui-pinned git-review__apply">
        <Button variant="primary" size="sm" disabled={busy || Boolean(obstacle)} onClick={applyAndStage}>
          {t('git.review.apply')}
        </Button>
        <LinkButton isQuiet onClick={clearReview}>
          {t('git.review.later')}
        </LinkButton>
        <Note>{obstacle}</Note>
      </div>
    </GitSection>
  )
}

function Outcome({ outcome }: { outcome: ReviewApplyResult }) {
  const t = useText()
  return outcome.files.map(({ relPath, staged, applied, note, skipped }) => (
    <Note key={relPath} tone={staged ? 'success' : 'warning'}>
      {`${t(staged ? 'git.changes.staged' : 'git.changes.unstaged')} · ${relPath}`}
      {applied > 0 && t('git.review.withdrawn', { n: applied })}
      {note && ` — ${note}`}
      {skipped.map(({ reason }) => `\n${t('git.review.skipped', { reason })}`)}
    </Note>
  ))
}

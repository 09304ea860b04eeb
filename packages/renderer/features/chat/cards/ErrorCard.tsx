import { CircleAlert, X } from 'lucide-react'
import { useText } from '../../../base/i18n/text.ts'
import { Badge } from '../../../base/kit/Badge.tsx'
import { Button } from '../../../base/kit/Button.tsx'
import { IconButton } from '../../../base/kit/IconButton.tsx'
import type { TurnError } from '../turn/turnError.ts'
import { DecisionCard } from './DecisionCard.tsx'

interface ErrorCardProps {
  error: TurnError
  canUndo: boolean
  /** Until then a retry would fail again. */
  needsSignIn: boolean
  onRetry(): void
  onReview(): void
  onUndo(): void
  onDismiss(): void
}

export function ErrorCard({
  error,
  canUndo,
  needsSignIn,
  onRetry,
  onReview,
  onUndo,
  onDismiss,
}: ErrorCardProps) {
  const t = useText()
  return (
    <DecisionCard
      kind="error"
      icon={<CircleAlert />}
      title={t('ai.error.title')}
      trailing={
        <>
          <Badge tone="error">{error.kind.toUpperCase()}</Badge>
          <IconButton size="sm" label={t('ai.error.dismiss')} icon={<X />} onClick={onDismiss} />
        </>
      }
      footer={
        <div className="decision__buttons">
          <Button variant="primary" onClick={onRetry}>
            {t(needsSignIn ? 'ai.user.signIn' : 'ai.error.retry')}
          </Button>
          <Button onClick={onReview}>{t('ai.error.review')}</Button>
          <Button disabled={!canUndo} onClick={onUndo}>
            {t('ai.error.undo')}
          </Button>
        </div>
      }
    >
      <div>{error.message}</div>
      <p>{t('ai.error.impact')}</p>
    </DecisionCard>
  )
}

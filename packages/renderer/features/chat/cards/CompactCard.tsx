import { FoldVertical } from 'lucide-react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Select } from '../../../base/kit/Select.tsx'
import { Spinner } from '../../../base/kit/Spinner.tsx'
import { formatTokenCount } from '../../modelAccess/formatFigures.ts'
import { summaryTextOf } from '../summaryTextOf.ts'
import { type Compaction, closeCompaction, confirmCompaction, previewCompaction } from '../turn/compaction.ts'
import { DecisionCard } from './DecisionCard.tsx'

const KEEP_TURN_CHOICES = [1, 2, 3, 5, 8].map((value) => ({ value, label: String(value) }))

/** The summary that would stand for the older messages, and what it saves. */
export function CompactCard({
  compaction: { isLoading, preview, error, keepTurns },
}: {
  compaction: Compaction
}) {
  const t = useText()
  const short = (tokens: number) => formatTokenCount(tokens).toLowerCase()
  return (
    <DecisionCard
      kind="question"
      icon={<FoldVertical />}
      title={t('ai.compact.title')}
      isAsked
      footer={
        <>
          {preview && (
            <div className="decision__row">
              {t('ai.compact.keepRecent')}
              <Select
                size="sm"
                ariaLabel={t('ai.compact.keepRecent')}
                options={KEEP_TURN_CHOICES}
                value={keepTurns}
                onChange={previewCompaction}
              />
              {t(keepTurns === 1 ? 'ai.compact.round' : 'ai.compact.rounds')}
            </div>
          )}
          <div className="decision__buttons">
            {preview?.summaryMessage && (
              <Button variant="primary" onClick={confirmCompaction}>
                {t('ai.compact.confirm')}
              </Button>
            )}
            {(preview || error !== undefined) && (
              <Button onClick={() => previewCompaction(keepTurns)}>{t('ai.compact.regenerate')}</Button>
            )}
            <Button variant="outline" onClick={closeCompaction}>
              {t('ai.compact.cancel')}
            </Button>
          </div>
        </>
      }
    >
      {isLoading && (
        <p className="decision__row">
          <Spinner size="sm" />
          {t('ai.compact.generating')}
        </p>
      )}
      {error && <p className="decision__error">{error}</p>}
      {preview && !preview.summaryMessage && <p>{t('ai.compact.nothing')}</p>}
      {preview?.summaryMessage && (
        <>
          <div className="chat-output decision__summary">{summaryTextOf(preview.summaryMessage.content)}</div>
          <p>
            {t('ai.compact.plan', {
              folded: preview.foldedCount,
              keep: preview.keptCount,
              from: short(preview.tokensBefore),
              to: short(preview.tokensAfter),
            })}
          </p>
          <p className="decision__warning">{t('ai.compact.warn')}</p>
        </>
      )}
    </DecisionCard>
  )
}

import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import type { ContextUsage } from '@larkspan/core/types/conversation.ts'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Progress } from '../../../base/kit/Progress.tsx'
import { formatTokenCount } from '../../modelAccess/formatFigures.ts'
import { useActiveModel } from '../../modelAccess/models.ts'
import { aiStore } from '../aiStore.ts'
import { previewCompaction } from '../turn/compaction.ts'
import { contextUsageLevel, contextUsagePercent, useContextUsage } from './contextUsage.ts'
import { Popover } from './Popover.tsx'

const CONTEXT_USAGE_CATEGORIES: [keyof ContextUsage['categories'], AppTextKey][] = [
  ['systemPrompt', 'ai.context.systemPrompt'],
  ['tools', 'ai.context.tools'],
  ['conversation', 'ai.context.conversation'],
  ['mcp', 'ai.context.mcp'],
  ['skills', 'ai.context.skills'],
]

/** An empty chat shows no ring and asks nothing. */
export function ContextUsageRing() {
  const hasMessages = aiStore((state) => state.chatMessages.length > 0)
  return useActiveModel() && hasMessages ? <Ring /> : null
}

function Ring() {
  const t = useText()
  const [{ total, max, remaining, categories }, refresh] = useContextUsage()
  const percent = contextUsagePercent(total, max)
  const pct = percent.toFixed(1)
  const title = t('ai.context.usageTitle', { pct })
  const icon = <Progress variant="circular" size={16} value={percent} color={contextUsageLevel(percent)} />
  return (
    <Popover
      onOpen={refresh}
      role="dialog"
      label={title}
      button={{ title, 'aria-label': title, icon, iconOnly: true }}
    >
      <table className="context-usage">
        <caption>
          {t('ai.context.used', { pct, total: formatTokenCount(total), max: formatTokenCount(max) })}
        </caption>
        <tbody>
          {CONTEXT_USAGE_CATEGORIES.map(([category, label]) => (
            <tr key={category}>
              <th>{t(label)}</th>
              <td>{contextUsagePercent(categories[category], max).toFixed(1)}%</td>
              <td>{formatTokenCount(categories[category])}</td>
            </tr>
          ))}
        </tbody>
        <tfoot>
          <tr>
            <th colSpan={2}>{t('ai.context.remaining')}</th>
            <td>{formatTokenCount(remaining)}</td>
          </tr>
        </tfoot>
      </table>
      <Button
        className="context-usage__compact"
        title={t('ai.context.compactHint')}
        onClick={() => previewCompaction()}
      >
        {t('ai.context.compact')}
      </Button>
    </Popover>
  )
}

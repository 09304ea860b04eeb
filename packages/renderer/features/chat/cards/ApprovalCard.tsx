import { COMMAND_TOOLS } from '@larkspan/core/agent/toolFacts.ts'
import type { ToolDecision } from '@larkspan/core/types/agentRun.ts'
import type { ToolPendingEvent } from '@larkspan/core/types/turn.ts'
import { Check, X } from 'lucide-react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { inTrueOrder } from '../../../base/kit/inTrueOrder.ts'
import { Note } from '../../../base/kit/Note.tsx'
import { editorStore } from '../../editor/editorStore.ts'
import { CallPreview } from '../activity/CallPreview.tsx'
import { toolEditPreviews } from '../activity/toolEditPreviews.ts'
import { toolIcon } from '../activity/toolLooks.ts'
import { textArgument, toolTitle } from '../activity/toolNames.ts'
import { useFeedback } from './cardAnswers.ts'
import { DecisionCard } from './DecisionCard.tsx'
import { FeedbackBox } from './FeedbackBox.tsx'
import { isBesideProject } from './isBesideProject.ts'

interface ApprovalCardProps {
  pending: Pick<ToolPendingEvent, 'decisionId' | 'tool' | 'args' | 'permissionPattern' | 'target'>
  onDecide(action: ToolDecision['action'], feedback?: string): void
  /** Without it the card offers no rule for the session. */
  onAlwaysAllow?(): void
}

/** Shows what a tool call would do and asks for the user's consent. */
export function ApprovalCard({
  pending: { decisionId, tool, args, permissionPattern, target },
  onDecide,
  onAlwaysAllow,
}: ApprovalCardProps) {
  const t = useText()
  const feedback = useFeedback(decisionId)
  const Icon = toolIcon(tool)
  const title = toolTitle(tool, args, t)
  const path = textArgument(args, 'file_path') || textArgument(args, 'file_name')
  const isEdit = toolEditPreviews(tool, args, t).length > 0
  const openPath = editorStore((state) => state.project?.path ?? '')
  const beside = target && isBesideProject(openPath, target) ? target.path : undefined
  return (
    <DecisionCard
      kind="approval"
      icon={<Icon />}
      title={title}
      footer={
        <>
          <FeedbackBox hint={t('ai.approval.feedbackPlaceholder')} decisionId={decisionId} />
          <div className="decision__buttons">
            <Button variant="primary" icon={<Check />} onClick={() => onDecide('approve')}>
              {t('ai.approval.allowOnce')}
            </Button>
            {onAlwaysAllow && permissionPattern && (
              <Button title={permissionPattern} onClick={onAlwaysAllow}>
                {t('ai.approval.allowSession')}
              </Button>
            )}
            <Button disabled={!feedback.trim()} onClick={() => onDecide('feedback', feedback)}>
              {t('ai.approval.retryWithChanges')}
            </Button>
            <Button variant="danger-ghost" icon={<X />} onClick={() => onDecide('reject')}>
              {t('ai.approval.reject')}
            </Button>
          </div>
        </>
      }
    >
      <p>{t(isEdit ? 'ai.approval.editRequest' : 'ai.approval.execRequest')}</p>
      {beside &&
        (COMMAND_TOOLS.includes(tool) ? (
          <p>{t('ai.approval.runsIn')}</p>
        ) : (
          <Note tone="warning">{t('ai.approval.outside')}</Note>
        ))}
      {(isEdit || beside) && <code>{inTrueOrder(beside ?? path)}</code>}
      <CallPreview tool={tool} args={args} isNewFile={target?.isNew} />
    </DecisionCard>
  )
}

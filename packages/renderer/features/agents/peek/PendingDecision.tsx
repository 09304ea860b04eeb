/*
 * Draws the decision that a run waits for and sends the user's answer back through the view. A
 * question gets its own card, while plans and tool requests share one with approve and reject. The
 * buttons pass only the action, since `decide` in `useRun` adds the session and the id of the
 * pending decision itself.
 */
import type { AgentPendingDecision } from '@larkspan/core/unattended/agentRun.ts'
import { Hand, ListChecks } from 'lucide-react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { MarkdownView } from '../../../base/markdown/MarkdownView.tsx'
import { DecisionCard } from '../../chat/cards/DecisionCard.tsx'
import { UserQuestionCard } from '../../chat/cards/UserQuestionCard.tsx'
import type { RunView } from '../useRun.ts'

/** What a run waits for, in the form that fits the left panel. The AI column has the full cards. */
export function PendingDecision({
  pending,
  view: { run, decide, isBusy },
}: {
  pending: AgentPendingDecision
  view: RunView
}) {
  const t = useText()
  // Returning here leaves only plans and tool requests below, which is why `planText` and `detail`
  // can be read there without a further check.
  if (pending.kind === 'question') {
    return (
      <section className="ui-stack">
        <header className="ui-heading">
          <h3>{t('agents.peek.question')}</h3>
        </header>
        <Note>{t('agents.peek.answerHint')}</Note>
        <UserQuestionCard {...pending} onAnswer={(answers) => decide({ answers })} />
      </section>
    )
  }
  const isPlan = pending.kind === 'plan'
  // Matters only for a plan. Outside the mode `write`, and also while the view has no run, the
  // button speaks of taking the plan rather than approving it.
  const approval = run?.mode === 'write' ? 'agents.peek.approve' : 'agents.peek.takePlan'
  return (
    <DecisionCard
      kind="approval"
      icon={isPlan ? <ListChecks /> : <Hand />}
      title={t(isPlan ? 'agents.peek.plan' : 'agents.peek.tool')}
      footer={
        <div className="ui-actions">
          <Button variant="primary" size="sm" loading={isBusy} onClick={() => decide({ action: 'approve' })}>
            {t(isPlan ? approval : 'agents.peek.approveTool')}
          </Button>
          <Button
            variant="danger-ghost"
            size="sm"
            disabled={isBusy}
            onClick={() => decide({ action: 'reject' })}
          >
            {t('agents.peek.reject')}
          </Button>
        </div>
      }
    >
      {isPlan ? (
        <MarkdownView text={pending.planText} />
      ) : (
        <pre className="agent-peek__text">{pending.detail}</pre>
      )}
    </DecisionCard>
  )
}

import { ChevronRight, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { IconButton } from '../../../base/kit/IconButton.tsx'
import { Progress } from '../../../base/kit/Progress.tsx'
import { aiStore, planOf } from '../aiStore.ts'
import { skipOpenSteps } from '../turn/decisions.ts'
import { asksUser, decisionsOf, turnStore } from '../turn/turnStore.ts'
import { PlanDocumentLink } from './PlanDocument.tsx'
import { PlanSteps } from './PlanSteps.tsx'

/** How far the conversation's plan has come, while it has open steps. */
export function PlanProgress() {
  const t = useText()
  const plan = aiStore((state) => planOf(state.chatMessages))
  const sessionId = aiStore((state) => state.currentSessionId)
  const isRunning = turnStore((state) => state.running !== undefined)
  const isCrowded = turnStore(asksUser)
  const decision = turnStore((state) => decisionsOf(state)[0])
  const [choice, setChoice] = useState<boolean>()
  // What is to be decided gets the room, also from steps that were unfolded by hand.
  const isOpen = choice ?? !isCrowded
  useEffect(() => {
    if (decision) setChoice((earlier) => (earlier ? undefined : earlier))
  }, [decision])
  const { steps = [], batches = [], planText, summary } = plan ?? {}
  const done = steps.filter(({ status }) => status === 'completed' || status === 'skipped').length
  const text = planText || summary
  if (done === steps.length) return null
  return (
    <section className="plan-progress">
      <header>
        <button type="button" aria-expanded={isOpen} onClick={() => setChoice(!isOpen)}>
          <ChevronRight className="chevron" />
          <span>{t('ai.planProgress.title')}</span>
          <Progress sm value={done} max={steps.length} />
          <small>{t('ai.planProgress.count', { done, total: steps.length })}</small>
        </button>
        {text && sessionId && <PlanDocumentLink sessionId={sessionId} fallback={text} />}
        {!isRunning && (
          <IconButton size="sm" label={t('ai.planProgress.skip')} icon={<X />} onClick={skipOpenSteps} />
        )}
      </header>
      {isOpen && <PlanSteps steps={steps} batches={batches} isRunning={isRunning} />}
    </section>
  )
}

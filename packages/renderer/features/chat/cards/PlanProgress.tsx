import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Progress } from '../../../base/kit/Progress.tsx'
import { aiStore } from '../aiStore.ts'
import { PlanDocumentLink } from './PlanDocument.tsx'
import { PlanSteps } from './PlanSteps.tsx'

/** How far the conversation's plan has come, while it has open steps. */
export function PlanProgress() {
  const t = useText()
  const plan = aiStore((state) => state.activePlan)
  const sessionId = aiStore((state) => state.currentSessionId)
  const [isOpen, setOpen] = useState(true)
  const { steps = [], batches = [], planText, summary } = plan ?? {}
  const done = steps.filter(({ status }) => status === 'completed' || status === 'skipped').length
  const text = planText || summary
  if (done === steps.length) return null
  return (
    <section className="plan-progress">
      <header>
        <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          <ChevronRight className="chevron" />
          {t('ai.planProgress.title')}
          <Progress sm value={done} max={steps.length} />
          <small>{t('ai.planProgress.count', { done, total: steps.length })}</small>
        </button>
        {text && sessionId && <PlanDocumentLink sessionId={sessionId} fallback={text} />}
      </header>
      {isOpen && <PlanSteps steps={steps} batches={batches} />}
    </section>
  )
}

/** One line above the chat: how far the product is, and which stage the agent is told to work on. */
import './ProductStageBar.css'
import { STAGE_IDS } from '@larkspan/core/product/evidence.ts'
import { ChevronRight } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { useStages } from './productStore.ts'
import { showStage } from './showBoard.ts'

export function ProductStageBar() {
  const t = useText()
  const { stages, activeStage } = useStages()
  return (
    <nav className="stage-bar" aria-label={t('sidebar.product')}>
      <b>{t('sidebar.product')}</b>
      <ChevronRight />
      {STAGE_IDS.map((id) => (
        <button
          key={id}
          type="button"
          className="stage-bar__segment"
          data-state={stages[id].state}
          aria-current={id === activeStage ? 'step' : undefined}
          title={`${t(`ai.stage.${id}`)} · ${stages[id].note}`}
          onClick={() => showStage(id)}
        />
      ))}
      <Button size="sm" title={t('ai.stage.openBoard')} onClick={() => showStage(activeStage)}>
        {t(`ai.stage.${activeStage}`)}
      </Button>
    </nav>
  )
}

/** How a stage, its state and the evidence are shown, the same in every view. */
import './stageSigns.css'
import { evidenceMeter, STAGE_IDS, type StageId } from '@larkspan/core/product/evidence.ts'
import type { StageState } from '@larkspan/core/product/stages.ts'
import { Check } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Progress } from '../../base/kit/Progress.tsx'
import { productStore } from './productStore.ts'

export const stageNumber = (stage: StageId): string => `0${STAGE_IDS.indexOf(stage) + 1}`

export function StageGlyph({ state }: Pick<StageState, 'state'>) {
  return (
    <span className="stage-glyph" data-state={state} aria-hidden="true">
      {state === 'done' && <Check />}
      {state === 'blocked' && '!'}
    </span>
  )
}

export function EvidenceMeter() {
  const t = useText()
  const { spec, evidence } = productStore((state) => state.product)
  const { hit, total } = evidenceMeter(spec, evidence)
  return (
    <div className="product-meter" title={t('product.meter.hint')}>
      {t('product.meter.evidence')}
      <b>
        {hit}/{total}
      </b>
      <Progress value={hit} max={total} ariaLabel={t('product.meter.hint')} />
    </div>
  )
}

/** A product's working surface: the stages, what the chosen one has produced, and beside it what backs that. */
import './ProductFactoryBoard.css'
import './boardParts.css'
import type { StageId } from '@larkspan/core/product/evidence.ts'
import type { Product } from '@larkspan/core/product/Product.ts'
import { pipelineProgress } from '@larkspan/core/product/stages.ts'
import type { ComponentType } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { productStore, useStages } from '../product/productStore.ts'
import { stageNumber } from '../product/stageSigns.tsx'
import { BoardHeader } from './BoardHeader.tsx'
import { ConstraintsPage, PartsPage } from './hardwarePages.tsx'
import { BriefFoot, BriefPage, CriteriaPage } from './ideaPages.tsx'
import { CoverageMatrix, EvidencePage } from './integrationPages.tsx'
import { StageRail } from './StageRail.tsx'
import { PreviewPage, ShapePage } from './shapePages.tsx'
import { BuildLogPage, FirmwarePage } from './softwarePages.tsx'

type Page = ComponentType<Product>

const PAGES: Record<StageId, { Main: Page; Side: Page; SideFoot?: ComponentType }> = {
  idea: { Main: CriteriaPage, Side: BriefPage, SideFoot: BriefFoot },
  shape: { Main: ShapePage, Side: PreviewPage },
  hardware: { Main: PartsPage, Side: ConstraintsPage },
  software: { Main: FirmwarePage, Side: BuildLogPage },
  integration: { Main: EvidencePage, Side: CoverageMatrix },
}
const TONES = { done: 'accent', in_progress: 'accent', blocked: 'warning', not_started: 'neutral' } as const

export function ProductFactoryBoard() {
  const t = useText()
  const product = productStore((state) => state.product)
  const { stages, activeStage } = useStages()
  const { id, state } = stages[activeStage]
  const { Main, Side, SideFoot } = PAGES[id]
  return (
    <div className="product-board">
      <BoardHeader stagesDone={pipelineProgress(stages)} />
      <StageRail stages={stages} activeStage={id} />
      <div key={id} className="product-board__work">
        <section className="product-board__main" role="tabpanel" aria-label={t(`ai.stage.${id}`)}>
          <header className="product-board__head">
            <span className="ui-caption">{t(`product.${id}.caption`)}</span>
            <h3>{t(`ai.stage.${id}`)}</h3>
            <Note>{t(`product.${id}.goal`)}</Note>
            <Badge tone={TONES[state]}>{t(`product.state.${state}`)}</Badge>
          </header>
          <div className="product-board__page" data-sheet={stageNumber(id)}>
            <Main {...product} />
          </div>
        </section>
        <aside className="product-board__side">
          <h3 className="ui-section-title">{t(`product.${id}.side`)}</h3>
          <div className="product-board__side-page">
            <Side {...product} />
          </div>
          {SideFoot && <SideFoot />}
        </aside>
      </div>
    </div>
  )
}

/** The five stages as tiles, joined like parts on a circuit board. The keys 1 to 5 choose one. */
import './StageRail.css'
import { STAGE_IDS, type StageId } from '@larkspan/core/product/evidence.ts'
import type { StageState, Stages } from '@larkspan/core/product/stages.ts'
import { Fragment, useEffect } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { moveFocus } from '../../base/kit/moveFocus.ts'
import { setStage } from '../product/productStore.ts'
import { StageGlyph, stageNumber } from '../product/stageSigns.tsx'
import { STAGE_ICONS } from './boardParts.tsx'

const TAKES_KEYS = 'input, textarea, select, [contenteditable], [role="textbox"], [role="dialog"], dialog'

export function StageRail({ stages, activeStage }: { stages: Stages; activeStage: StageId }) {
  const t = useText()
  useEffect(() => {
    window.addEventListener('keydown', chooseByDigit)
    return () => window.removeEventListener('keydown', chooseByDigit)
  }, [])
  return (
    <div
      className="stage-rail"
      role="tablist"
      aria-label={t('product.stages')}
      onKeyDown={(event) => moveFocus(event, 'x')}
    >
      {STAGE_IDS.map((id) => stages[id]).map(({ id, state, note }) => (
        <Fragment key={id}>
          <button
            type="button"
            role="tab"
            className="stage-rail__stage"
            aria-selected={id === activeStage}
            tabIndex={id === activeStage ? 0 : -1}
            data-state={state}
            title={note}
            onClick={() => setStage(id)}
          >
            <span className="stage-number">{stageNumber(id)}</span>
            <StageGlyph state={state} />
            <span className="stage-rail__label">
              {STAGE_ICONS[id]}
              {t(`ai.stage.${id}`)}
            </span>
            <span className="ui-caption">{t(`product.${id}.caption`)}</span>
            <span className="ui-note">{note}</span>
          </button>
          {id !== STAGE_IDS.at(-1) && <StageTrace state={state} />}
        </Fragment>
      ))}
    </div>
  )
}

function StageTrace({ state }: Pick<StageState, 'state'>) {
  return (
    <svg className="stage-rail__trace" data-state={state} viewBox="0 0 22 12" aria-hidden="true">
      <path d="M0 9h4l4-6h6l4 6h4" />
      <circle cx="0" cy="9" r="2.2" />
      <circle cx="22" cy="9" r="2.2" />
    </svg>
  )
}

function chooseByDigit(event: KeyboardEvent): void {
  const stage = STAGE_IDS[Number(event.key) - 1]
  const isTyping = event.target instanceof Element && event.target.closest(TAKES_KEYS)
  if (!stage || isTyping || event.metaKey || event.ctrlKey || event.altKey) return
  event.preventDefault()
  setStage(stage)
}

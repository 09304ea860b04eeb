/** What the pages of the board are made of. */
import type { StageId } from '@larkspan/core/product/evidence.ts'
import { Activity, Box, CodeXml, Cpu, Lightbulb, Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { dateLocale, useText, useUiLanguage } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { joinClasses } from '../../base/kit/joinClasses.ts'
import { Note } from '../../base/kit/Note.tsx'
import { ConfirmButton } from '../product/ConfirmButton.tsx'
import { composeInAi } from './boardActions.ts'

export const STAGE_ICONS: Record<StageId, ReactNode> = {
  idea: <Lightbulb />,
  shape: <Box />,
  hardware: <Cpu />,
  software: <CodeXml />,
  integration: <Activity />,
}

/** A stage that has produced nothing yet offers to ask the agent. */
export function EmptyStage({ stage, children }: { stage: StageId; children?: ReactNode }) {
  const t = useText()
  return (
    <EmptyPanel
      icon={STAGE_ICONS[stage]}
      title={t(`product.${stage}.empty`)}
      desc={t(`product.${stage}.emptyHint`)}
      action={
        <>
          {children}
          <Button
            variant="primary"
            icon={<Sparkles />}
            onClick={() => composeInAi(t(`product.${stage}.starter`))}
          >
            {t(`product.${stage}.ask`)}
          </Button>
        </>
      }
    />
  )
}

interface ConfirmationProps {
  stage: 'idea' | 'shape'
  isConfirmed: boolean
  confirm(): Promise<boolean>
}

export function Confirmation({ stage, isConfirmed, confirm }: ConfirmationProps) {
  const t = useText()
  return (
    <div className="product-board__action">
      {!isConfirmed && <ConfirmButton confirm={confirm}>{t(`product.${stage}.confirm`)}</ConfirmButton>}
      <Note>{t(`product.${stage}.${isConfirmed ? 'confirmed' : 'waiting'}`)}</Note>
    </div>
  )
}

interface LedgerLineProps {
  start: ReactNode
  end?: ReactNode
  isWarning?: boolean
  className?: string
  children?: ReactNode
}

export function LedgerLine({ start, end, isWarning, className, children }: LedgerLineProps) {
  return (
    <div className={joinClasses('ledger-line', className, isWarning && 'is-warning')}>
      <span className="ledger-line__key">{start}</span>
      <span className="ledger-line__text">{children}</span>
      {end}
    </div>
  )
}

export const Datum = ({ children }: { children: ReactNode }) => <span className="ui-datum">{children}</span>

/** A result or a status, in the file's own word. */
export function Verdict({ value }: { value: string }) {
  return (
    <span className="verdict" data-value={value}>
      {value}
    </span>
  )
}

export function FigureTiles({
  figures,
}: {
  figures: [name: string, value?: string | number, unit?: string][]
}) {
  return (
    <div className="figure-tiles">
      {figures.map(([name, value, unit]) => (
        <div key={name} className="figure-tile">
          <span className="ui-caption">{name}</span>
          <b>
            {value || '—'}
            <small>{unit}</small>
          </b>
        </div>
      ))}
    </div>
  )
}

/** A time that somebody wrote by hand stands as it is. */
export function EvidenceTime({ at = '' }: { at?: string }) {
  const language = useUiLanguage()
  const date = new Date(at)
  return <time>{Number.isNaN(date.getTime()) ? at : date.toLocaleString(dateLocale(language))}</time>
}

// biome-ignore-all lint/suspicious/noArrayIndexKey: lines hold no state, and a file may name a thing twice
import { type EvidenceEntry, standingEvidence, unprovenItems } from '@larkspan/core/product/evidence.ts'
import type { Product } from '@larkspan/core/product/Product.ts'
import { ListChecks } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { joinClasses } from '../../base/kit/joinClasses.ts'
import { Note } from '../../base/kit/Note.tsx'
import { Datum, EmptyStage, EvidenceTime, LedgerLine, Verdict } from './boardParts.tsx'

export function EvidencePage({ evidence }: Product) {
  const t = useText()
  if (evidence.every(({ invalidates }) => invalidates)) return <EmptyStage stage="integration" />
  const standing = new Set(standingEvidence(evidence))
  const items = unprovenItems(evidence).join(t('common.listSeparator'))
  return (
    <>
      {evidence
        .map((entry, index) => <EvidenceLine key={index} entry={entry} isMuted={!standing.has(entry)} />)
        .reverse()}
      <Note>{items && t('product.evidence.unproven', { items })}</Note>
    </>
  )
}

function EvidenceLine({ entry, isMuted }: { entry: EvidenceEntry; isMuted: boolean }) {
  const t = useText()
  const { id, stage, by, source, invalidates, claim, result, at } = entry
  return (
    <div className={joinClasses('ledger-line ledger-line--evidence', isMuted && 'is-muted')} title={id}>
      <Badge>{stage || '—'}</Badge>
      {by === 'system' && (
        <Badge tone="success">
          {t(source === 'simulation' ? 'product.evidence.sim' : 'product.evidence.build')}
        </Badge>
      )}
      <span className="ledger-line__text">
        {invalidates ? t('product.evidence.voids', { id: invalidates }) : claim}
      </span>
      {result && <Verdict value={result} />}
      <EvidenceTime at={at} />
    </div>
  )
}

/** Under each criterion a dot for each entry that says something of one. A build does not. */
export function CoverageMatrix({ spec, evidence }: Product) {
  const t = useText()
  if (spec.criteria.length === 0)
    return (
      <EmptyPanel
        icon={<ListChecks />}
        title={t('product.coverage.empty')}
        desc={t('product.coverage.emptyHint')}
      />
    )
  const standing = standingEvidence(evidence)
  const columns = standing.filter(({ covers = [] }) => covers.length > 0)
  const dots: EvidenceEntry[] = columns.length > 0 ? columns : [{}]
  return (
    <>
      <div>
        {spec.criteria.map(({ id, text }, row) => (
          <LedgerLine key={row} start={<Datum>{id}</Datum>}>
            {text}
            <span className="coverage__dots">
              {dots.map((entry, column) => (
                <span
                  key={column}
                  className="coverage__dot"
                  title={entry.id}
                  data-value={entry.covers?.includes(id) ? entry.result : undefined}
                />
              ))}
            </span>
          </LedgerLine>
        ))}
      </div>
      <Note>{t('product.coverage.legend', { n: standing.length })}</Note>
    </>
  )
}

// biome-ignore-all lint/suspicious/noArrayIndexKey: lines hold no state, and a file may name a thing twice
import { effectiveEvidence, evidenceStageOf } from '@larkspan/core/product/evidence.ts'
import type { Product } from '@larkspan/core/product/Product.ts'
import { FileCode } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { joinClasses } from '../../base/kit/joinClasses.ts'
import { Note } from '../../base/kit/Note.tsx'
import { Row } from '../../base/kit/Row.tsx'
import { openProjectFile } from './boardActions.ts'
import { Datum, EmptyStage, EvidenceTime, Verdict } from './boardParts.tsx'

/**
 * 1023 gives "1023 B", 1024 "1.0 KB" and 1536 "1.5 KB". KB is the largest unit, so 5 MB reads
 * "5120.0 KB".
 */
const formatBytes = (size: number) => (size < 1024 ? `${size} B` : `${(size / 1024).toFixed(1)} KB`)

export function FirmwarePage({ softwareFiles }: Product) {
  if (softwareFiles.length === 0) return <EmptyStage stage="software" />
  // The cut goes by length and does not look at the text: "firmware/main.c" becomes "main.c", and
  // a path from another folder would lose its first nine characters. Opening still uses the full
  // path.
  return softwareFiles.map(({ path, size }) => (
    <Row
      key={path}
      icon={<FileCode />}
      trailing={<Datum>{formatBytes(size)}</Datum>}
      onClick={() => openProjectFile(path)}
    >
      {path.slice('firmware/'.length)}
    </Row>
  ))
}

export function BuildLogPage({ evidence }: Product) {
  const t = useText()
  // The set compares by identity, so an entry counts as effective only if `effectiveEvidence`
  // returns the very object found in `evidence`, not a copy.
  const effective = new Set(effectiveEvidence(evidence))
  // Filtered from the whole evidence, so builds that no longer count stay in the list, muted, in
  // their original order.
  const builds = evidence.filter((entry) => evidenceStageOf(entry) === 'software')
  if (builds.length === 0) return <Note>{t('product.software.noBuilds')}</Note>
  return (
    <div>
      {builds.map((entry, index) => (
        <div
          key={index}
          className={joinClasses('ledger-line ledger-line--evidence', !effective.has(entry) && 'is-muted')}
        >
          <Verdict value={entry.result || '—'} />
          <span className="ledger-line__text">{entry.claim || t('product.evidence.build')}</span>
          <EvidenceTime at={entry.at} />
        </div>
      ))}
    </div>
  )
}

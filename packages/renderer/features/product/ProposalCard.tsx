// biome-ignore-all lint/suspicious/noArrayIndexKey: lines hold no state, and a file may name a thing twice
/** Above the composer: what the agent has proposed, confirmed with one click. */
import './ProposalCard.css'
import { ChevronRight, TriangleAlert } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { LinkButton } from '../../base/kit/LinkButton.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { ConfirmButton } from './ConfirmButton.tsx'
import { nextProposal } from './nextProposal.ts'
import { productStore } from './productStore.ts'
import { showStage } from './showBoard.ts'

const LINES_SHOWN = 3

export function ProposalCard() {
  const t = useText()
  const product = productStore((state) => state.product)
  const proposal = nextProposal(product, t)
  if (!proposal) return null
  const { stage, title, count, lines, note, blockedReason, confirmLabel, confirm } = proposal
  const more = lines.length - LINES_SHOWN
  return (
    <section className="proposal ui-unasked" aria-label={t('product.proposal.tag')}>
      <header>
        <Badge tone="warning">{t('product.proposal.tag')}</Badge>
        {title}
        <span className="ui-datum">{count}</span>
        <LinkButton onClick={() => showStage(stage)}>
          {t('product.proposal.board')}
          <ChevronRight />
        </LinkButton>
      </header>
      <ul>
        {lines.slice(0, LINES_SHOWN).map((line, index) => (
          <li key={index}>{line}</li>
        ))}
        {more > 0 && <li className="ui-note">{t('product.proposal.more', { n: more })}</li>}
      </ul>
      <Note tone="warning" icon={<TriangleAlert />}>
        {blockedReason}
      </Note>
      <Note>{note}</Note>
      <ConfirmButton confirm={confirm} disabled={blockedReason !== undefined} data-works-on={stage}>
        {confirmLabel}
      </ConfirmButton>
    </section>
  )
}

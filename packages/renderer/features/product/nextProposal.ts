import type { StageId } from '@larkspan/core/product/evidence.ts'
import { isBomConfirmed, partWithQuantity, unsourcedParts } from '@larkspan/core/product/hardware.ts'
import type { Product } from '@larkspan/core/product/Product.ts'
import { hasShape, sizeOf } from '@larkspan/core/product/shape.ts'
import { clip } from '@larkspan/core/text/oneLine.ts'
import type { Translate } from '../../base/i18n/text.ts'
import { confirmBom, confirmShape, confirmSpec } from './confirmations.ts'

export interface Proposal {
  stage: StageId
  title: string
  count: number
  lines: string[]
  note?: string
  /** Why it cannot be confirmed. */
  blockedReason?: string
  confirmLabel: string
  confirm(): Promise<boolean>
}

/** The first thing that waits for the user's confirmation. */
export function nextProposal({ spec, shape, bom }: Product, t: Translate): Proposal | undefined {
  if (spec.criteria.length > 0 && !spec.confirmed) {
    return {
      stage: 'idea',
      title: t('product.proposal.criteria'),
      count: spec.criteria.length,
      lines: spec.criteria.map(({ id, text }) => `${id} ${clip(text, 46)}`),
      note: t('product.idea.waiting'),
      confirmLabel: t('product.proposal.confirmCriteria'),
      confirm: confirmSpec,
    }
  }
  if (hasShape(shape) && !shape.confirmed) {
    const count = shape.views.length
    const size = sizeOf(shape) ?? t('product.proposal.noDims')
    return {
      stage: 'shape',
      title: t('product.proposal.shape'),
      count,
      lines: [size, t('product.proposal.views', { n: count }), ...(shape.model ? [shape.model] : [])],
      confirmLabel: t('product.proposal.confirmShape'),
      confirm: confirmShape,
    }
  }
  if (isBomConfirmed(bom)) return undefined
  const parts = unsourcedParts(bom).join(t('common.listSeparator'))
  return {
    stage: 'hardware',
    title: t('product.proposal.bom'),
    count: bom.length,
    lines: bom.map(partWithQuantity),
    blockedReason: parts ? t('product.proposal.unsourced', { parts }) : undefined,
    confirmLabel: t('product.proposal.confirmBom'),
    confirm: confirmBom,
  }
}

// biome-ignore-all lint/suspicious/noArrayIndexKey: lines hold no state, and a file may name a thing twice
import type { Product } from '@larkspan/core/product/Product.ts'
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { lazyView } from '../../base/kit/lazyView.ts'
import { Note } from '../../base/kit/Note.tsx'
import { confirmSpec } from '../product/confirmations.ts'
import { composeInAi, openProjectFile } from './boardActions.ts'
import { Confirmation, Datum, EmptyStage, LedgerLine } from './boardParts.tsx'

const MarkdownView = lazyView(() => import('../../base/markdown/MarkdownView.tsx'), 'MarkdownView')
const EXAMPLES = ['product.idea.example.1', 'product.idea.example.2', 'product.idea.example.3'] as const

export function CriteriaPage({ spec }: Product) {
  const t = useText()
  if (spec.criteria.length === 0) {
    return (
      <EmptyStage stage="idea">
        <div className="product-board__examples">
          {EXAMPLES.map((key) => (
            <Button
              key={key}
              size="sm"
              onClick={() => composeInAi(t('product.idea.example', { what: t(key) }))}
            >
              {t(key)}
            </Button>
          ))}
        </div>
      </EmptyStage>
    )
  }
  return (
    <>
      {spec.criteria.map(({ id, text, verify }, index) => (
        <LedgerLine
          key={index}
          start={<Datum>{id}</Datum>}
          end={
            <Badge tone={verify === 'auto' ? 'success' : 'neutral'}>{t(`product.verify.${verify}`)}</Badge>
          }
        >
          {text}
        </LedgerLine>
      ))}
      <Confirmation stage="idea" isConfirmed={spec.confirmed} confirm={confirmSpec} />
    </>
  )
}

export function BriefPage({ spec }: Product) {
  const t = useText()
  return spec.body ? <MarkdownView text={spec.body} /> : <Note>{t('product.idea.noBody')}</Note>
}

export function BriefFoot() {
  const t = useText()
  return (
    <footer className="product-board__side-foot">
      <Datum>spec.md</Datum>
      <Button size="sm" onClick={() => openProjectFile('spec.md')}>
        {t('product.idea.open')}
      </Button>
    </footer>
  )
}

// biome-ignore-all lint/suspicious/noArrayIndexKey: lines hold no state, and a file may name a thing twice
import { firstText } from '@larkspan/core/json/jsonFields.ts'
import { type BomItem, sourceUrlOf } from '@larkspan/core/product/hardware.ts'
import type { Product } from '@larkspan/core/product/Product.ts'
import { ExternalLink, Plug, TriangleAlert } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { LinkButton } from '../../base/kit/LinkButton.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { openSource } from './boardActions.ts'
import { Datum, EmptyStage, FigureTiles, LedgerLine, Verdict } from './boardParts.tsx'

export function PartsPage({ bom }: Product) {
  if (bom.length === 0) return <EmptyStage stage="hardware" />
  return bom.map((item, index) => <PartLine key={index} {...item} />)
}

function PartLine({ role, part, qty, source, status }: BomItem) {
  const t = useText()
  const url = sourceUrlOf({ source })
  const origin = url ? (
    <LinkButton title={url} onClick={() => openSource(url)}>
      {firstText(source?.type, 'source')}
      <ExternalLink />
    </LinkButton>
  ) : (
    <Badge tone="warning">{t('product.hardware.noSource')}</Badge>
  )
  return (
    <LedgerLine
      className="ledger-line--part"
      isWarning={!url}
      start={<Badge tone="accent">{role || 'part'}</Badge>}
      end={
        <>
          {origin}
          <Verdict value={status || 'pending'} />
        </>
      }
    >
      {part} {qty > 1 && <Datum>×{qty}</Datum>}
    </LedgerLine>
  )
}

export function ConstraintsPage({ constraints: { power, pins, buses } }: Product) {
  const t = useText()
  if (!Object.values(power).some(Boolean) && pins.length === 0 && buses.length === 0) {
    const [title, desc] = [t('product.hardware.noConstraints'), t('product.hardware.noConstraintsHint')]
    return <EmptyPanel icon={<Plug />} title={title} desc={desc} />
  }
  const conflicts = pins.filter(({ conflict }) => conflict).length
  return (
    <>
      <section>
        <h4 className="ui-section-title">{t('product.hardware.power')}</h4>
        <FigureTiles
          figures={[
            ['SUPPLY', power.supply],
            ['BUDGET', power.budgetMa, 'mA'],
            ['BATTERY', power.batteryMah, 'mAh'],
          ]}
        />
      </section>
      <section>
        <h4 className="ui-section-title">{t('product.hardware.pins')}</h4>
        {pins.length === 0 && <Note>{t('product.hardware.noPins')}</Note>}
        {pins.map(({ pin = '—', use, conflict }, index) => (
          <LedgerLine
            key={index}
            isWarning={conflict}
            start={<Datum>{pin}</Datum>}
            end={conflict && <Badge tone="warning">{t('product.hardware.conflict')}</Badge>}
          >
            {use}
          </LedgerLine>
        ))}
      </section>
      <section>
        <h4 className="ui-section-title">{t('product.hardware.buses')}</h4>
        {buses.length === 0 && <Note>{t('product.hardware.noBuses')}</Note>}
        {buses.map(({ kind, addr, devices }, index) => (
          <LedgerLine key={index} start={<Badge>{kind || 'bus'}</Badge>}>
            <Datum>{addr || '—'}</Datum> {devices.join(' · ')}
          </LedgerLine>
        ))}
      </section>
      <Note tone="warning" icon={<TriangleAlert />}>
        {conflicts > 0 && t('product.hardware.conflicts', { n: conflicts })}
      </Note>
    </>
  )
}

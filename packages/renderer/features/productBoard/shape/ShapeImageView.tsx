/*
 * Shows one picture of a product with its outer size below, and falls back to a drawn box. The
 * chosen view's file goes through `useFileData`; until that gives a URL, or once the browser fails
 * to decode it, `IsoCadView` stands in. The caption follows the same test, so it names the view
 * only while its picture is shown.
 */
import './shapeViews.css'
import type { ProductShape } from '@larkspan/core/product/shape.ts'
import { Ruler } from 'lucide-react'
import { useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Note } from '../../../base/kit/Note.tsx'
import { IsoCadView } from './IsoCadView.tsx'
import { useFileData } from './useFileData.ts'

/** The isometric view, else the first; while there is no picture to show, a drawing of the outer size. */
export function ShapeImageView({ shape: { views, dims, unit } }: { shape: ProductShape }) {
  const t = useText()
  const view = views.find(({ kind }) => kind === 'iso') ?? views[0]
  const url = useFileData(view?.file)
  // Holds the URL that failed rather than a flag, so that different bytes get a new try without a
  // reset.
  const [brokenUrl, setBrokenUrl] = useState<string>()
  const hasPicture = view && url && url !== brokenUrl
  return (
    <figure className="shape-view">
      {hasPicture ? (
        <img src={url} alt={view.label || view.kind} onError={() => setBrokenUrl(url)} />
      ) : (
        <IsoCadView dims={dims} />
      )}
      <footer>
        <span className="ui-caption">
          {hasPicture ? view.kind.toUpperCase() : t(dims ? 'product.iso.tag' : 'product.iso.noModelTag')}
        </span>
        {dims && (
          <Note icon={<Ruler />}>
            <span className="ui-datum">{`${dims.w} × ${dims.h} × ${dims.d}`}</span> {unit}
          </Note>
        )}
      </footer>
    </figure>
  )
}

/** A product's outer size as an isometric box on a ground plate. */
import type { ProductShape } from '@larkspan/core/product/shape.ts'
import { useText } from '../../../base/i18n/text.ts'
import { joinClasses } from '../../../base/kit/joinClasses.ts'

/**
 * The sheet leaves a margin of 22 units on each side of the room the drawing may fill: (340 - 296)
 * / 2 and (210 - 166) / 2.
 */
const SHEET = { width: 340, height: 210 }
const FIT = { width: 296, height: 166 }
const PLACEHOLDER = { w: 72, h: 48, d: 26 }
/**
 * How far the plate reaches beyond the box, as a factor on both ground sides.
 */
const PLATE = 1.22
const COS_30 = 0.8660254

type Point = [x: number, y: number]
/**
 * The order matters: the two shaded side faces are picked by index, 1-2 and 2-3, which are the
 * faces that meet at the front corner.
 */
type Ring = [back: Point, right: Point, front: Point, left: Point]

export function IsoCadView({ dims }: Pick<ProductShape, 'dims'>) {
  const t = useText()
  const { plate, low, high } = fitCorners(dims ?? PLACEHOLDER)
  // A point turns into "x,y" inside a string, which both path data and `points` accept. Each
  // upright joins a bottom corner to the top corner of the same index, so both rings must run in
  // the same order.
  const uprights = low.map((corner, index) => `M${corner}L${high[index]}`).join('')
  return (
    <svg
      className={joinClasses('iso-drawing', !dims && 'is-ghost')}
      viewBox={`0 0 ${SHEET.width} ${SHEET.height}`}
      role="img"
      aria-label={t(dims ? 'product.iso.label' : 'product.iso.noModel')}
    >
      <polygon className="iso-drawing__plate" points={plate.join(' ')} />
      <path d={`${uprights}M${low.join('L')}ZM${high.join('L')}Z`} />
      <polygon points={high.join(' ')} opacity={0.16} />
      <polygon points={[low[1], low[2], high[2], high[1]].join(' ')} opacity={0.09} />
      <polygon points={[low[2], low[3], high[3], high[2]].join(' ')} opacity={0.05} />
      <g className="iso-drawing__axes">
        <path d="M26 184H46M26 184L16 192M26 184V166" />
        <text x={50} y={188}>
          X
        </text>
        <text x={4} y={198}>
          Y
        </text>
        <text x={30} y={164}>
          Z
        </text>
      </g>
    </svg>
  )
}

/** The corners of the plate and of the box's bottom and top, centred on the sheet. */
function fitCorners({ w, h, d }: typeof PLACEHOLDER): Record<'plate' | 'low' | 'high', Ring> {
  // Used twice: without `place` it gives raw projected corners to measure, with it the same
  // corners in sheet units. `w` and `h` lie on the ground and `d` goes up; up is negative because
  // y grows downwards in SVG.
  const ring = (spread: number, z: number, place = (point: Point) => point): Ring => {
    const corner = (across: number, deep: number) => {
      const [x, y] = [(across * spread * w) / 2, (deep * spread * h) / 2]
      return place([(x - y) * COS_30, (x + y) / 2 - z])
    }
    return [corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)]
  }
  // The bottom ring can be left out, as the wider plate at the same height encloses it.
  const outline = [...ring(PLATE, 0), ...ring(1, d)]
  const [xs, ys] = [outline.map(([x]) => x), outline.map(([, y]) => y)]
  const extent = (values: number[]) => Math.max(...values) - Math.min(...values)
  // One scale for both directions keeps the proportions. The placeholder spans about 126.8 by
  // 92.6, which allows 2.33 across and 1.79 down, so 1.79 is taken and the height fills its 166
  // units.
  const scale = Math.min(FIT.width / extent(xs), FIT.height / extent(ys))
  const centred = (value: number, all: number[], room: number) =>
    Number((room / 2 + (value - Math.min(...all) - extent(all) / 2) * scale).toFixed(1))
  const place = ([x, y]: Point): Point => [centred(x, xs, SHEET.width), centred(y, ys, SHEET.height)]
  return { plate: ring(PLATE, 0, place), low: ring(1, 0, place), high: ring(1, d, place) }
}

/** Boxes that turn about their centres, and the curve of a wire. */

export interface Point {
  x: number
  y: number
}

export interface Size {
  w: number
  h: number
}

/** As it lies before it is turned. */
export interface Box extends Size {
  left: number
  top: number
  rotate: number
}

export interface Bounds extends Size {
  minX: number
  minY: number
}

const MARGIN = 80
const SMALLEST: Size = { w: 640, h: 480 }

/** For the style of a part. Even a turn by nothing would make the browser sort what is painted into more layers. */
export const turnedBy = (degrees: number): string => (degrees ? `${degrees}deg` : 'none')

/** Where a point of the box, measured from its own corner, lies in the drawing. */
export function rotatePoint({ left, top, w, h, rotate }: Box, { x, y }: Point): Point {
  const angle = (rotate * Math.PI) / 180
  const [dx, dy, cos, sin] = [x - w / 2, y - h / 2, Math.cos(angle), Math.sin(angle)]
  return { x: left + w / 2 + dx * cos - dy * sin, y: top + h / 2 + dx * sin + dy * cos }
}

const cornersOf = (box: Box): Point[] =>
  [0, box.w].flatMap((x) => [0, box.h].map((y) => rotatePoint(box, { x, y })))

/** Whether the upright frames round two boxes overlap. */
export function overlap(one: Box, other: Box): boolean {
  const [a, b] = [cornersOf(one), cornersOf(other)]
  return (['x', 'y'] as const).every((axis) => {
    const [inA, inB] = [a.map((corner) => corner[axis]), b.map((corner) => corner[axis])]
    return Math.min(...inA) < Math.max(...inB) && Math.min(...inB) < Math.max(...inA)
  })
}

/** Holds the point 0,0 and every box, with a margin round the boxes. */
export function canvasBounds(boxes: Box[], margin = MARGIN, smallestSize = SMALLEST): Bounds {
  const corners = boxes.flatMap(cornersOf)
  function span(values: number[], smallest: number) {
    const least = Math.min(0, ...values)
    const start = least < 0 ? Math.floor(least - margin) : 0
    return [start, Math.ceil(Math.max(smallest - margin, ...values) + margin - start)] as const
  }
  const [minX, w] = span(
    corners.map(({ x }) => x),
    smallestSize.w,
  )
  const [minY, h] = span(
    corners.map(({ y }) => y),
    smallestSize.h,
  )
  return { minX, minY, w, h }
}

export function wirePath(a: Point, b: Point): string {
  const middle = (a.x + b.x) / 2
  return `M ${a.x} ${a.y} C ${middle} ${a.y}, ${middle} ${b.y}, ${b.x} ${b.y}`
}

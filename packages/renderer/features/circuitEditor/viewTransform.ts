/** How the drawing lies on the mat: scaled about its point 0,0 and then moved, in the screen's pixels. */
import { clamp } from '../../base/kit/clamp.ts'
import type { Bounds, Point, Size } from '../circuitCanvas/geometry.ts'

export interface ViewTransform extends Point {
  scale: number
}

export const ZOOM_STEP = 1.12
export const GRID_STEP = 10
const FIT_MARGIN = 56
const [SMALLEST, LARGEST_FITTED, LARGEST] = [0.25, 2, 3]

export const toDrawingPoint = ({ x, y }: Point, view: ViewTransform): Point => ({
  x: (x - view.x) / view.scale,
  y: (y - view.y) / view.scale,
})

export const snapToGrid = (value: number): number => Math.round(value / GRID_STEP) * GRID_STEP

export function fitView({ minX, minY, w, h }: Bounds, mat: Size): ViewTransform {
  const scale = clamp(
    Math.min((mat.w - 2 * FIT_MARGIN) / w, (mat.h - 2 * FIT_MARGIN) / h),
    SMALLEST,
    LARGEST_FITTED,
  )
  return { scale, x: mat.w / 2 - (minX + w / 2) * scale, y: mat.h / 2 - (minY + h / 2) * scale }
}

/** What lies under the point stays there. */
export function zoomAt(view: ViewTransform, point: Point, factor: number): ViewTransform {
  const scale = clamp(view.scale * factor, SMALLEST, LARGEST)
  const { x, y } = toDrawingPoint(point, view)
  return { scale, x: point.x - x * scale, y: point.y - y * scale }
}

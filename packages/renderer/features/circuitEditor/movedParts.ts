import type { DiagramPart } from '@larkspan/core/circuit/diagram.ts'
import type { EditOp } from '@larkspan/core/circuit/diagramEdits.ts'
import type { Point } from '../circuitCanvas/geometry.ts'
import { snapToGrid } from './viewTransform.ts'

/** Onto the grid, or by whole pixels. No part goes beyond the zero lines, or further beyond them than it is. */
export function movedParts(parts: readonly DiagramPart[], by: Point, isFine: boolean): EditOp[] {
  const snap = isFine ? Math.round : snapToGrid
  const moved = (from: number, distance: number) =>
    distance === 0 ? from : Math.max(Math.min(0, from), snap(from + distance))
  return parts.map(({ id, left = 0, top = 0 }) => ({
    type: 'move',
    id,
    left: moved(left, by.x),
    top: moved(top, by.y),
  }))
}

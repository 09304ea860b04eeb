/** Where a circuit's parts and pins lie, from the parts' places and what their elements report of themselves. */
import type { DiagramPart } from '@larkspan/core/circuit/diagram.ts'
import { useCallback, useMemo, useState } from 'react'
import { type Bounds, type Box, canvasBounds, type Point, rotatePoint, type Size } from './geometry.ts'

export interface PartShape extends Size {
  /** From the element's own corner. */
  pins: (Point & { name: string })[]
}

export interface PlacedPart {
  part: DiagramPart
  box: Box
  shape: PartShape
}

export interface CircuitLayout {
  placed: PlacedPart[]
  /** By `<part id>:<pin name>`. */
  pins: Map<string, Point>
  bounds: Bounds
  isMeasured: boolean
  onMeasure(partId: string, shape: PartShape): void
}

const UNMEASURED: PartShape = { w: 160, h: 120, pins: [] }

export function useCircuitLayout(parts: DiagramPart[]): CircuitLayout {
  const [shapes, setShapes] = useState(new Map<string, PartShape>())
  const onMeasure = useCallback((partId: string, shape: PartShape) => {
    setShapes((known) =>
      JSON.stringify(known.get(partId)) === JSON.stringify(shape) ? known : new Map(known).set(partId, shape),
    )
  }, [])

  return useMemo(() => {
    const placed = parts.map((part) => {
      const { id, left = 0, top = 0, rotate = 0 } = part
      const shape = shapes.get(id) ?? UNMEASURED
      return { part, shape, box: { left, top, rotate, w: shape.w, h: shape.h } }
    })
    const pins = new Map(
      placed.flatMap(({ part, shape, box }) =>
        shape.pins.map((pin) => [`${part.id}:${pin.name}`, rotatePoint(box, pin)]),
      ),
    )
    const bounds = canvasBounds(placed.map(({ box }) => box))
    return { placed, pins, bounds, isMeasured: parts.every(({ id }) => shapes.has(id)), onMeasure }
  }, [parts, shapes, onMeasure])
}

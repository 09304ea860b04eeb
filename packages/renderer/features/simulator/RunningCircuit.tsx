/** The circuit with what its parts show, shrunk to fit the mat. */
import type { Diagram } from '@larkspan/core/circuit/diagram.ts'
import { useLayoutEffect, useRef, useState } from 'react'
import { clamp } from '../../base/kit/clamp.ts'
import { CircuitCanvas } from '../circuitCanvas/CircuitCanvas.tsx'
import { canvasBounds } from '../circuitCanvas/geometry.ts'
import { useCircuitLayout } from '../circuitCanvas/useCircuitLayout.ts'
import { partStateProps } from './partStateProps.ts'
import { simulationStore } from './simulationStore.ts'

const MARGINS_PX = 32
const SMALLEST_SCALE = 0.2
/** For the light of an LED at the edge. */
const DRAWING_MARGIN = 10

export function RunningCircuit({ diagram }: { diagram: Diagram }) {
  const partStates = simulationStore((state) => state.partStates)
  const layout = useCircuitLayout(diagram.parts)
  const area = useRef<HTMLDivElement>(null)
  const [room, setRoom] = useState({ w: 0, h: 0 })

  useLayoutEffect(() => {
    const element = area.current!
    const resizing = new ResizeObserver(() =>
      setRoom({ w: element.offsetWidth - MARGINS_PX, h: element.offsetHeight - MARGINS_PX }),
    )
    resizing.observe(element, { box: 'border-box' })
    return () => resizing.disconnect()
  }, [])

  // Nothing is added here, so the room goes to the parts.
  const boxes = layout.placed.map(({ box }) => box)
  const { w, h, minX, minY } = canvasBounds(boxes, DRAWING_MARGIN, { w: 0, h: 0 })
  const scale = clamp(Math.min(room.w / w, room.h / h), SMALLEST_SCALE, 1)
  return (
    <div ref={area} className="sim__canvas">
      <div
        className="sim__drawing"
        style={{ width: Math.floor(w * scale), height: Math.floor(h * scale), opacity: room.w ? 1 : 0 }}
      >
        <CircuitCanvas
          layout={layout}
          connections={diagram.connections}
          transform={`scale(${scale}) translate(${-minX}px, ${-minY}px)`}
          liveProps={new Map([...partStates].map(([id, state]) => [id, partStateProps(state)]))}
          onOperate={simulationStore.getState().sendPartInput}
        />
      </div>
    </div>
  )
}

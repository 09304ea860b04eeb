/** A circuit's parts and wires. What lies over the parts for editing, the editor brings. */
import './circuit.css'
import type { DiagramConnection } from '@larkspan/core/circuit/diagram.ts'
import { type CSSProperties, memo, type ReactNode } from 'react'
import { joinClasses } from '../../base/kit/joinClasses.ts'
import { wirePath } from './geometry.ts'
import { type OnOperate, PartElement } from './PartElement.tsx'
import type { ElementProps } from './setElementProps.ts'
import type { CircuitLayout } from './useCircuitLayout.ts'

interface CircuitCanvasProps {
  layout: CircuitLayout
  connections: DiagramConnection[]
  /** Moves and scales the drawing, about its point 0,0. */
  transform: string
  /** While it runs: what each part shows, and who hears of buttons and knobs. */
  liveProps?: Map<string, ElementProps>
  onOperate?: OnOperate
  /** While it is edited. A wire then takes presses, and tells its index in `data-wire`. */
  editing?: { selectedWire?: number; below: ReactNode; above: ReactNode }
}

export function CircuitCanvas({
  layout,
  connections,
  transform,
  liveProps,
  onOperate,
  editing,
}: CircuitCanvasProps) {
  // A wire to a pin that no element lists is not drawn.
  const wires = connections.flatMap(({ from, to, color }, index) => {
    const [start, end] = [layout.pins.get(from), layout.pins.get(to)]
    return start && end ? { index, color, start, end } : []
  })
  return (
    <div className={joinClasses('circuit', editing && 'circuit--edit')} style={{ transform }}>
      {editing?.below}
      <svg className="circuit__wires" aria-hidden="true">
        {wires.map(({ index, color, start, end }) => (
          <Wire
            key={index}
            index={index}
            color={color}
            path={wirePath(start, end)}
            isSelected={index === editing?.selectedWire}
          />
        ))}
      </svg>
      {layout.placed.map(({ part }) => (
        <PartElement
          key={`${part.id} ${part.type}`}
          part={part}
          live={liveProps?.get(part.id)}
          onMeasure={layout.onMeasure}
          onOperate={onOperate}
        />
      ))}
      {editing?.above}
      <svg className="circuit__pins" aria-hidden="true">
        {wires.flatMap(({ index, color, start, end }) => [
          <WireEnd key={`${index} start`} color={color} {...start} />,
          <WireEnd key={`${index} end`} color={color} {...end} />,
        ])}
      </svg>
    </div>
  )
}

/** The file may name anything as a colour, an address too. */
const tint = (color = '') =>
  CSS.supports('color', color) ? ({ '--wire': color } as CSSProperties) : undefined

const Wire = memo(
  ({
    index,
    color,
    path,
    isSelected,
  }: {
    index: number
    color?: string
    path: string
    isSelected: boolean
  }) => (
    <g className={joinClasses('wire', isSelected && 'is-selected')} style={tint(color)}>
      <path className="wire__casing" d={path} />
      <path className="wire__core" d={path} />
      <path className="wire__hit" d={path} data-wire={index} />
    </g>
  ),
)

const WireEnd = memo(({ color, x, y }: { color?: string; x: number; y: number }) => (
  <circle className="wire__end" cx={x} cy={y} style={tint(color)} />
))

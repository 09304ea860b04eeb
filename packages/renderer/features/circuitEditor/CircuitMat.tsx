/** The mat on which the circuit is edited: the drawing, with a grid below it and handles over it. */
import { memo, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { joinClasses } from '../../base/kit/joinClasses.ts'
import { CircuitCanvas } from '../circuitCanvas/CircuitCanvas.tsx'
import { type Bounds, type Box, rotatePoint, turnedBy, wirePath } from '../circuitCanvas/geometry.ts'
import { type CircuitLayout, type PartShape, useCircuitLayout } from '../circuitCanvas/useCircuitLayout.ts'
import { pressMat } from './gestures.ts'
import { ZOOM_STEP } from './viewTransform.ts'
import type { Workspace } from './Workspace.ts'

/** Fits the drawing once, when its parts have been measured: give it a new key for a new document. */
export function CircuitMat({ workspace }: { workspace: Workspace }) {
  const { diagram, view, showsGrid, selectedWire } = workspace.store()
  const layout = useCircuitLayout(diagram.parts)
  const area = useRef<HTMLDivElement>(null)
  const [isFitted, setFitted] = useState(false)

  useLayoutEffect(() => {
    workspace.mat = { element: area.current!, layout }
    if (isFitted || !layout.isMeasured) return
    workspace.fit()
    setFitted(true)
  }, [workspace, layout, isFitted])

  useEffect(() => {
    const element = area.current!
    function turnWheel(event: WheelEvent) {
      event.preventDefault()
      if (!event.ctrlKey && !event.metaKey) workspace.panBy(-event.deltaX, -event.deltaY)
      else workspace.zoom(event.deltaY < 0 ? ZOOM_STEP : 1 / ZOOM_STEP, workspace.pointOnMat(event))
    }
    // React's own listener is passive, and could not keep the browser from zooming the page.
    element.addEventListener('wheel', turnWheel, { passive: false })
    return () => element.removeEventListener('wheel', turnWheel)
  }, [workspace])

  return (
    <div
      ref={area}
      className="circuit-editor__mat"
      style={{ opacity: isFitted ? 1 : 0 }}
      tabIndex={-1}
      onPointerDown={({ nativeEvent }) => {
        // First, so that a field which is being typed in commits to the part that it belongs to.
        area.current!.focus()
        pressMat(workspace, nativeEvent)
      }}
    >
      <CircuitCanvas
        layout={layout}
        connections={diagram.connections}
        transform={`translate(${view.x}px, ${view.y}px) scale(${view.scale})`}
        editing={{
          selectedWire,
          below: showsGrid && <Grid {...layout.bounds} />,
          above: <Handles workspace={workspace} layout={layout} />,
        }}
      />
    </div>
  )
}

/** Its dots stay on the multiples of the step, wherever its corner lies. */
const Grid = ({ minX, minY, w, h }: Bounds) => (
  <div
    className="circuit__grid"
    style={{
      left: minX,
      top: minY,
      width: w,
      height: h,
      backgroundPosition: `${-5 - minX}px ${-5 - minY}px`,
    }}
  />
)

function Handles({ workspace, layout }: { workspace: Workspace; layout: CircuitLayout }) {
  const { selectedParts, wireDraft } = workspace.store()
  return (
    <>
      {layout.placed.map(({ part: { id, type }, box }) => (
        <HitBox
          key={id}
          workspace={workspace}
          id={id}
          type={type}
          isSelected={selectedParts.includes(id)}
          {...box}
        />
      ))}
      <svg className="circuit__pins" aria-hidden="true">
        {layout.placed.map(({ part, shape, box }) => (
          <PinDots key={part.id} id={part.id} pins={shape.pins} {...box} />
        ))}
        {wireDraft && (
          <path
            className={joinClasses('wire wire--preview', !wireDraft.isValid && 'is-invalid')}
            d={wirePath(wireDraft.start, wireDraft.end)}
          />
        )}
        {wireDraft?.targetPin && (
          <circle className="circuit-pin is-target" cx={wireDraft.end.x} cy={wireDraft.end.y} />
        )}
      </svg>
    </>
  )
}

interface HitBoxProps extends Box {
  workspace: Workspace
  id: string
  type: string
  isSelected: boolean
}

const HitBox = memo(({ workspace, id, type, isSelected, left, top, w, h, rotate }: HitBoxProps) => (
  <button
    type="button"
    className={joinClasses('circuit-hit', isSelected && 'is-selected')}
    style={{ left, top, width: w, height: h, rotate: turnedBy(rotate) }}
    title={`${id} · ${type}`}
    aria-pressed={isSelected}
    data-part={id}
    // From the keyboard; the pointer has selected it when it went down.
    onClick={({ detail }) => detail === 0 && workspace.select({ selectedParts: [id] })}
  />
))

const PinDots = memo(({ id, pins, ...box }: Box & { id: string; pins: PartShape['pins'] }) =>
  pins.map((pin) => {
    const { x, y } = rotatePoint(box, pin)
    return (
      <circle
        key={`${pin.name} ${pin.x} ${pin.y}`}
        className="circuit-pin"
        cx={x}
        cy={y}
        data-pin={`${id}:${pin.name}`}
      >
        <title>{pin.name}</title>
      </circle>
    )
  }),
)

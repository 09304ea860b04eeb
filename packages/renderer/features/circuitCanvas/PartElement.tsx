/** One part of a circuit, drawn by its element, or as a plain box when there is none. */
import { isBoardType } from '@larkspan/core/circuit/boardPins.ts'
import type { DiagramPart } from '@larkspan/core/circuit/diagram.ts'
import { findCatalogEntry } from '@larkspan/core/circuit/partCatalog.ts'
import { createElement, memo, useEffect, useLayoutEffect, useRef } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { joinClasses } from '../../base/kit/joinClasses.ts'
import { turnedBy } from './geometry.ts'
import { type DrawnElement, type ElementProps, elementTagFor, setElementProps } from './setElementProps.ts'
import type { PartShape } from './useCircuitLayout.ts'

/** What the user does to a running circuit. */
export type OnOperate = (partId: string, input: { pressed: boolean } | { value: number }) => void

interface PartElementProps {
  part: DiagramPart
  live?: ElementProps
  onMeasure(partId: string, shape: PartShape): void
  onOperate?: OnOperate
}

export const PartElement = memo(({ part, live, onMeasure, onOperate }: PartElementProps) => {
  const t = useText()
  const { id, type, attrs, left = 0, top = 0, rotate = 0 } = part
  const ref = useRef<DrawnElement>(null)
  const tag = elementTagFor(type)

  useLayoutEffect(() => setElementProps(ref.current!, attrs, live), [attrs, live])

  // An attribute can move the pins without changing the size; a new observer reports once by itself.
  const attrsKey = JSON.stringify(attrs)
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    const element = ref.current!
    const resizing = new ResizeObserver(() => {
      const pins = (element.pinInfo ?? []).map(({ name, x, y }) => ({ name, x, y }))
      onMeasure(id, { w: element.offsetWidth, h: element.offsetHeight, pins })
    })
    resizing.observe(element)
    return () => resizing.disconnect()
  }, [id, attrsKey, onMeasure])

  useEffect(() => {
    if (!onOperate) return
    const element = ref.current!
    const listening = new AbortController()
    // These events do not bubble.
    const on = (name: string, listener: () => void) =>
      element.addEventListener(name, listener, { signal: listening.signal })
    on('button-press', () => onOperate(id, { pressed: true }))
    on('button-release', () => onOperate(id, { pressed: false }))
    // A style sheet cannot see into the drawing, and the drawings' own signs of focus are hard to see.
    const isFocusVisible = () => element.shadowRoot?.activeElement?.matches(':focus-visible') === true
    on('focusin', () => element.toggleAttribute('data-focus-visible', isFocusVisible()))
    on('focusout', () => element.removeAttribute('data-focus-visible'))
    on('input', () => Number.isFinite(element.value) && onOperate(id, { value: Number(element.value) }))
    return () => listening.abort()
  }, [id, onOperate])

  const isKnown = isBoardType(type) || findCatalogEntry(type) !== undefined
  return createElement(
    tag ?? 'div',
    {
      ref,
      className: joinClasses('circuit-part', !tag && 'circuit-part--plain', !isKnown && 'is-unknown'),
      style: { left, top, rotate: turnedBy(rotate) },
      title: tag ? id : t('circuit.noDrawing', { type }),
      inert: !onOperate,
      'data-sim-part': id,
    },
    tag ? undefined : type.replace(/^wokwi-/, ''),
  )
}, isSame)

/** Each edit makes every part's record anew. */
function isSame(before: PartElementProps, after: PartElementProps): boolean {
  const isSamePart = before.part === after.part || JSON.stringify(before.part) === JSON.stringify(after.part)
  return (
    isSamePart &&
    before.live === after.live &&
    before.onMeasure === after.onMeasure &&
    before.onOperate === after.onOperate
  )
}

/** The parts that can be added, each with a small picture of itself. */
import { PART_CATALOG } from '@larkspan/core/circuit/partCatalog.ts'
import { createElement, memo } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { type DrawnElement, setElementProps } from '../circuitCanvas/setElementProps.ts'
import { useLabel } from './useLabel.ts'
import type { Workspace } from './Workspace.ts'

const PALETTE_THUMB_SCALES: Record<string, number> = {
  'wokwi-led': 0.6,
  'wokwi-rgb-led': 0.5,
  'wokwi-resistor': 0.32,
  'wokwi-pushbutton': 0.38,
  'wokwi-potentiometer': 0.48,
  'wokwi-buzzer': 0.42,
  'wokwi-servo': 0.28,
  'wokwi-7segment': 0.42,
  'wokwi-lcd1602': 0.2,
  'wokwi-ssd1306': 0.3,
  'wokwi-dht22': 0.36,
  'wokwi-hc-sr04': 0.32,
  'wokwi-photoresistor-sensor': 0.3,
}
const OTHER_SCALE = 0.35

export const PartPalette = memo(({ workspace }: { workspace: Workspace }) => {
  const t = useText()
  const labelOf = useLabel()
  return (
    <div className="part-palette">
      {PART_CATALOG.filter(({ category }) => category !== 'board').map(({ type, label }) => (
        <button
          key={type}
          type="button"
          className="part-palette__entry"
          title={t('circuit.addHint', { label: labelOf(label) })}
          onClick={() => workspace.addPart(type)}
        >
          <span className="part-palette__thumb" inert aria-hidden="true">
            {createElement(type, {
              ref: giveDefaults,
              style: { scale: PALETTE_THUMB_SCALES[type] ?? OTHER_SCALE },
            })}
          </span>
          {labelOf(label)}
        </button>
      ))}
    </div>
  )
})

function giveDefaults(element: DrawnElement | null): void {
  if (element) setElementProps(element)
}

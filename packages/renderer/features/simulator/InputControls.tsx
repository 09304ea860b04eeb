/** A slider for everything that the circuit's sensors measure. */
import type { DiagramPart } from '@larkspan/core/circuit/diagram.ts'
import { defaultAttrsFor } from '@larkspan/core/circuit/partAttributes.ts'
import type { InputPartType } from '@larkspan/core/circuit/partCatalog.ts'
import { asNumber } from '@larkspan/core/json/coerce.ts'
import type { PartInput, PartState } from '@larkspan/emulator/messages.ts'
import { SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Slider } from '../../base/kit/Slider.tsx'
import { simulationStore } from './simulationStore.ts'

interface Control {
  /** The same name in the part's attributes, its state and its input. */
  field: Exclude<keyof PartInput, 'pressed'>
  range: { min: number; max: number; step?: number }
  label(value: number, state?: PartState): string
}

/** An input without a slider is worked on its drawing. */
const CONTROLS: Record<InputPartType, Control[]> = {
  'wokwi-pushbutton': [],
  'wokwi-potentiometer': [{ field: 'value', range: { min: 0, max: 1023 }, label: () => '0–1023' }],
  'wokwi-photoresistor-sensor': [
    {
      field: 'lux',
      range: { min: 0, max: 1000 },
      label: (lux, state) => `lux ${Math.round(lux)}${state?.kind === 'ldr' ? ` · AO ${state.analog}` : ''}`,
    },
  ],
  'wokwi-dht22': [
    {
      field: 'temperature',
      range: { min: -40, max: 80, step: 0.5 },
      label: (degrees) => `${degrees.toFixed(1)} °C`,
    },
    { field: 'humidity', range: { min: 0, max: 100 }, label: (percent) => `${Math.round(percent)} %RH` },
  ],
  'wokwi-hc-sr04': [
    {
      field: 'distance',
      range: { min: 2, max: 400 },
      label: (cm, state) => `${Math.round(cm)} cm${state?.kind === 'hcsr04' && state.busy ? ' …' : ''}`,
    },
  ],
}

export function InputControls({ parts }: { parts: DiagramPart[] }) {
  const t = useText()
  const sliders = Object.entries(CONTROLS).flatMap(([type, controls]) =>
    parts
      .filter((part) => part.type === type)
      .flatMap((part) =>
        controls.map((control) => (
          <InputControl key={`${part.id} ${control.field}`} part={part} {...control} />
        )),
      ),
  )
  return (
    <section className="sim__inputs">
      <h3 className="ui-section-title">
        <SlidersHorizontal />
        {t('sim.inputs')}
      </h3>
      {sliders.length > 0 ? sliders : <p className="ui-note">{t('sim.noInputs')}</p>}
    </section>
  )
}

function InputControl({ part, field, range, label }: Control & { part: DiagramPart }) {
  const state = simulationStore(({ partStates }) => partStates.get(part.id))
  const reported = (state as PartInput | undefined)?.[field]
  // The worker answers a moment later; until then the slider stays where the hand has put it.
  const [moved, setMoved] = useState<{ to: number; over?: PartState }>()
  if (moved && moved.over !== state) setMoved(undefined)
  const value =
    moved?.to ??
    reported ??
    asNumber(part.attrs?.[field]?.trim() || undefined, Number(defaultAttrsFor(part.type)[field]))

  function move(to: number) {
    setMoved({ to, over: state })
    simulationStore.getState().sendPartInput(part.id, { [field]: to })
  }

  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the slider is its control
    <label className="sim-input">
      {part.id} · {label(value, state)}
      <Slider {...range} value={value} onChange={move} />
    </label>
  )
}

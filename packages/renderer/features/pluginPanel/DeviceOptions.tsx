/** The options that the plugin offers for the chosen board, such as a Nano's processor. */
import type { DeviceOption } from '@larkspan/core/types/build.ts'
import { useText } from '../../base/i18n/text.ts'
import { Input } from '../../base/kit/Input.tsx'
import { Select } from '../../base/kit/Select.tsx'
import { Spinner } from '../../base/kit/Spinner.tsx'
import { Toggle } from '../../base/kit/Toggle.tsx'
import { devicePanelStore } from '../device/devicePanelStore.ts'
import { choicesFor, deviceSelectionStore } from '../device/deviceSelectionStore.ts'
import { normalizeSelectorOptions } from '../device/normalizeSelectorOptions.ts'

export function DeviceOptions({ pluginId }: { pluginId: string }) {
  const t = useText()
  const options = devicePanelStore((state) => state.options)
  const isLoading = devicePanelStore((state) => state.optionLoading)
  // Nothing is shown when there are no options and none are on their way. While the first ones
  // load, the heading stands over a spinner; options that are already there stay visible during a
  // reload.
  if (options.length === 0 && !isLoading) return null
  return (
    <section>
      <h3>{t('device.options')}</h3>
      {options.length === 0 && <Spinner size="sm" />}
      {options.map((option) => (
        <div key={option.id} className="device-option">
          <span className="row__name" title={option.title}>
            {option.title}
          </span>
          <OptionControl pluginId={pluginId} option={option} />
        </div>
      ))}
    </section>
  )
}

function OptionControl({ pluginId, option }: { pluginId: string; option: DeviceOption }) {
  const { id, title, type, values, value: given } = option
  // The choice stored for this plugin wins over the value that came with the option. `??` lets an
  // empty string count as a choice, so a text field that was cleared does not jump back to the
  // given value.
  const value = deviceSelectionStore((state) => choicesFor(pluginId, state).optionValues[id]) ?? given
  // Choices are stored as strings whatever the type: a number field passes its text, and the
  // toggle passes 'true' or 'false'.
  const change = (next: string) => devicePanelStore.getState().setOption(id, next)
  if (type === 'select') {
    return (
      <Select
        size="sm"
        ariaLabel={title}
        options={normalizeSelectorOptions(values)}
        value={value}
        onChange={change}
      />
    )
  }
  // A given '1' reads as on too, but switching it off and on again stores 'true'. Any other value,
  // or none, reads as off.
  if (type === 'boolean') {
    return (
      <Toggle
        ariaLabel={title}
        checked={value === 'true' || value === '1'}
        onChange={(isOn) => change(String(isOn))}
      />
    )
  }
  // Types other than select and boolean end here, as a number or a text field.
  return (
    <Input
      size="sm"
      ariaLabel={title}
      type={type === 'number' ? 'number' : 'text'}
      value={value ?? ''}
      onChange={(event) => change(event.target.value)}
    />
  )
}

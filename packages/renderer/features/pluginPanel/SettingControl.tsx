/** The control for one setting of a plugin, by the setting's type. */
import type { PluginSetting } from '@larkspan/core/types/plugin.ts'
import { X } from 'lucide-react'
import type { FormEvent } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { Input } from '../../base/kit/Input.tsx'
import { Select } from '../../base/kit/Select.tsx'
import { Toggle } from '../../base/kit/Toggle.tsx'
import { withEntry } from './settingValues.ts'

interface Props {
  /**
   * The title has already been through manifestText in the form.
   */
  setting: PluginSetting
  value: unknown
  onChange: (value: unknown) => void
  /** The entry of a list that is being typed: saving takes it, too. */
  typed: string
  onType: (text: string) => void
}

/**
 * Used only where the setting brings no placeholder of its own.
 */
const PLACEHOLDERS: Partial<Record<PluginSetting['type'], string>> = {
  url: 'https://...',
  password: '••••••••',
}

/**
 * Three types have controls of their own, and every other type gets the text field at the end.
 */
export function SettingControl(props: Props) {
  const { setting, value, onChange } = props
  const { type, title, options = [], placeholder = PLACEHOLDERS[type] } = setting
  // Null and undefined become an empty text; String alone would show "null".
  const text = String(value ?? '')
  if (type === 'boolean') return <Toggle ariaLabel={title} checked={!!value} onChange={onChange} />
  if (type === 'urlArray') return <AddressList {...props} />
  if (type === 'select') {
    // Both sides are compared as texts, so a stored number 9600 finds the option 9600.
    const entries = options.map((option) => ({
      value: String(option.value),
      label: String(option.label ?? option.value),
    }))
    return <Select size="sm" ariaLabel={title} options={entries} value={text} onChange={onChange} />
  }
  // An emptied number field gives null, which valuesOf keeps as empty. Number('') would turn it
  // into 0. "9600" gives 9600, and other types keep the text as typed.
  const read = (typed: string) => (type !== 'number' ? typed : typed === '' ? null : Number(typed))
  return (
    <Input
      size="sm"
      ariaLabel={title}
      type={type === 'number' || type === 'password' ? type : 'text'}
      placeholder={placeholder}
      // As a text, "0.0" would become "0" on its way to "0.05".
      value={typeof value === 'number' ? value : text}
      onChange={(event) => onChange(read(event.target.value))}
    />
  )
}

/**
 * Holds no state: the list and the half-typed entry both live in the form, which is how save() can
 * reach them.
 */
function AddressList({ setting, value, onChange, typed, onType }: Props) {
  const t = useText()
  // With nothing typed, withEntry only tidies: what is not an array becomes an empty list, and
  // duplicates go. So each address can serve as a key below, and removing one takes out exactly
  // one row.
  const addresses = withEntry(value, '')

  function add(event: FormEvent) {
    // Otherwise the browser would submit the form and load the page anew.
    event.preventDefault()
    // Several addresses in one line are added one by one, and a blank line adds none. Whether they
    // are web addresses is checked only on saving.
    onChange(withEntry(value, typed))
    onType('')
  }

  return (
    <div className="address-list">
      {addresses.map((address) => (
        <div key={address}>
          <span>{address}</span>
          <IconButton
            size="sm"
            label={t('pluginSettings.remove')}
            icon={<X />}
            onClick={() => onChange(addresses.filter((other) => other !== address))}
          />
        </div>
      ))}
      <form onSubmit={add}>
        <Input
          size="sm"
          ariaLabel={setting.title}
          placeholder={PLACEHOLDERS.url}
          value={typed}
          onChange={(event) => onType(event.target.value)}
        />
        <Button size="sm" type="submit">
          {t('pluginSettings.add')}
        </Button>
      </form>
    </div>
  )
}

import { isSensitiveSettingKey } from '@larkspan/core/plugins/isSensitiveSettingKey.ts'
import type { PageSettingKey, PageSettings } from '@larkspan/core/settings/settings.ts'
import { useId } from 'react'
import { preferences, setPreference } from '../state/preferences.ts'
import { Field } from './Field.tsx'
import { Input } from './Input.tsx'

type TextSetting = { [Key in PageSettingKey]: string extends PageSettings[Key] ? Key : never }[PageSettingKey]

interface PreferenceFieldProps {
  setting: TextSetting
  label: string
  placeholder: string
}

/** A text setting that is stored as it is typed. It hides what is also kept out of a file that cannot be encrypted. */
export function PreferenceField({ setting, label, placeholder }: PreferenceFieldProps) {
  const id = useId()
  const value = preferences((state) => state[setting])
  return (
    <Field label={label} htmlFor={id}>
      <Input
        id={id}
        type={isSensitiveSettingKey(setting) ? 'password' : 'text'}
        value={value}
        placeholder={placeholder}
        onChange={(event) => setPreference(setting, event.target.value)}
      />
    </Field>
  )
}

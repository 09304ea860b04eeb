/** The two rows that most settings of the draft take. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { Select, type SelectOption } from '../../../base/kit/Select.tsx'
import { SettingRow } from '../../../base/kit/SettingRow.tsx'
import { Toggle } from '../../../base/kit/Toggle.tsx'
import { type DraftKey, editDraft, type SettingsDraft, useDraft, useDraftText } from '../settingsDraft.ts'

interface RowTexts {
  label: AppTextKey
  desc?: AppTextKey
  /** The control's name for screen readers, where it is not the label. */
  name?: AppTextKey
}

interface ChoiceRowProps<Key extends DraftKey> extends RowTexts {
  setting: Key
  options: readonly SelectOption<SettingsDraft[NoInfer<Key>]>[]
  isWide?: boolean
}

type FlagKey = { [Key in DraftKey]: SettingsDraft[Key] extends boolean ? Key : never }[DraftKey]

export function ChoiceRow<Key extends DraftKey>({
  setting,
  options,
  label,
  desc,
  name = label,
  isWide,
}: ChoiceRowProps<Key>) {
  const t = useDraftText()
  const value = useDraft()[setting]
  return (
    <SettingRow label={t(label)} desc={desc && t(desc)}>
      <Select
        className={isWide ? 'is-wide' : undefined}
        ariaLabel={t(name)}
        options={options}
        value={value}
        onChange={(chosen) => editDraft({ [setting]: chosen })}
      />
    </SettingRow>
  )
}

export function SwitchRow({ setting, label, desc, name = label }: RowTexts & { setting: FlagKey }) {
  const t = useDraftText()
  const isOn = useDraft()[setting]
  return (
    <SettingRow label={t(label)} desc={desc && t(desc)}>
      <Toggle ariaLabel={t(name)} checked={isOn} onChange={(on) => editDraft({ [setting]: on })} />
    </SettingRow>
  )
}

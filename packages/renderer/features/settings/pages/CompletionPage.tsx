import { Select } from '../../../base/kit/Select.tsx'
import { Toggle } from '../../../base/kit/Toggle.tsx'
import { SettingRow } from '../SettingRow.tsx'
import { editDraft, useDraft, useDraftText } from '../settingsDraft.ts'
import { SwitchRow } from './draftRows.tsx'

const SOUNDS = ['chime', 'confirm', 'ascend'] as const

export function CompletionPage() {
  const t = useDraftText()
  const { aiSound } = useDraft()
  return (
    <>
      <SwitchRow setting="completionEnabled" label="settings.inline" />
      <SettingRow label={t('settings.sound')} desc={t('settings.sound.desc')}>
        {aiSound.enabled && (
          <Select<string>
            className="is-narrow"
            ariaLabel={t('settings.sound.name')}
            options={SOUNDS.map((value) => ({ value, label: t(`settings.sound.${value}`) }))}
            value={aiSound.sound}
            onChange={(sound) => editDraft({ aiSound: { ...aiSound, sound } })}
          />
        )}
        <Toggle
          ariaLabel={t('settings.sound')}
          checked={aiSound.enabled}
          onChange={(enabled) => editDraft({ aiSound: { ...aiSound, enabled } })}
        />
      </SettingRow>
    </>
  )
}

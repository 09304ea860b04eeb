import { Volume2 } from 'lucide-react'
import { IconButton } from '../../../base/kit/IconButton.tsx'
import { Select } from '../../../base/kit/Select.tsx'
import { SettingRow } from '../../../base/kit/SettingRow.tsx'
import { Toggle } from '../../../base/kit/Toggle.tsx'
import { COMPLETION_SOUNDS, playCompletionSound } from '../../sound/playCompletionSound.ts'
import { editDraft, useDraft, useDraftText } from '../settingsDraft.ts'
import { SwitchRow } from './draftRows.tsx'

export function CompletionPage() {
  const t = useDraftText()
  const { aiSound } = useDraft()
  return (
    <>
      <SwitchRow setting="completionEnabled" label="settings.inline" desc="settings.inline.desc" />
      <SettingRow label={t('settings.sound')} desc={t('settings.sound.desc')}>
        {aiSound.enabled && (
          <>
            <Select<string>
              className="is-narrow"
              ariaLabel={t('settings.sound.name')}
              options={COMPLETION_SOUNDS.map((value) => ({ value, label: t(`settings.sound.${value}`) }))}
              value={aiSound.sound}
              onChange={(sound) => editDraft({ aiSound: { ...aiSound, sound } })}
            />
            <IconButton
              label={t('settings.sound.preview')}
              icon={<Volume2 />}
              onClick={() => playCompletionSound(aiSound.sound)}
            />
          </>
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

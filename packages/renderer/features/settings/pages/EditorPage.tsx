import { Input } from '../../../base/kit/Input.tsx'
import { SettingRow } from '../../../base/kit/SettingRow.tsx'
import { Toggle } from '../../../base/kit/Toggle.tsx'
import { editDraft, useDraft, useDraftText } from '../settingsDraft.ts'
import { ChoiceRow, SwitchRow } from './draftRows.tsx'

const FONT_SIZES = [11, 12, 13, 14, 15, 16, 18, 20].map((value) => ({ value, label: `${value}px` }))
const TAB_SIZES = [2, 4, 8].map((value) => ({ value, label: String(value) }))

export function EditorPage() {
  const t = useDraftText()
  const { editorFontFamily, editorWordWrap } = useDraft()
  return (
    <>
      <SettingRow label={t('settings.fontFamily')} desc={t('settings.fontFamily.desc')}>
        <Input
          ariaLabel={t('settings.fontFamily')}
          placeholder="Consolas, monospace"
          value={editorFontFamily}
          onChange={(event) => editDraft({ editorFontFamily: event.target.value })}
        />
      </SettingRow>
      <ChoiceRow
        setting="editorFontSize"
        label="settings.fontSize"
        name="settings.fontSize.name"
        options={FONT_SIZES}
      />
      <ChoiceRow
        setting="editorTabSize"
        label="settings.tabSize"
        name="settings.tabSize.name"
        options={TAB_SIZES}
      />
      <SettingRow label={t('settings.wordWrap')}>
        <Toggle
          ariaLabel={t('settings.wordWrap.name')}
          checked={editorWordWrap === 'on'}
          onChange={(isOn) => editDraft({ editorWordWrap: isOn ? 'on' : 'off' })}
        />
      </SettingRow>
      <SwitchRow setting="editorMinimap" label="settings.minimap" />
      <SwitchRow
        setting="editorGitGutter"
        label="settings.gutter"
        name="settings.gutter.name"
        desc="settings.gutter.desc"
      />
      <SwitchRow
        setting="autoAiFix"
        label="settings.autoFix"
        name="settings.autoFix.name"
        desc="settings.autoFix.desc"
      />
      <SwitchRow
        setting="visionSelfCheck"
        label="settings.vision"
        name="settings.vision.name"
        desc="settings.vision.desc"
      />
      <SwitchRow setting="symbolTranslate" label="settings.symbols" desc="settings.symbols.desc" />
    </>
  )
}

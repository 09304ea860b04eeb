import { useDraftText } from '../settingsDraft.ts'
import { ChoiceRow } from './draftRows.tsx'

/** Each in its own words, so that it is found from the other. */
const LANGUAGES = [
  { value: 'zh-CN', label: '中文 (简体)' },
  { value: 'en', label: 'English' },
] as const
const THEMES = ['dark', 'light'] as const
const MOTIONS = ['system', 'reduce', 'full'] as const

export function AppearancePage() {
  const t = useDraftText()
  return (
    <>
      <ChoiceRow setting="language" label="settings.language" options={LANGUAGES} />
      <ChoiceRow
        setting="theme"
        label="settings.theme"
        options={THEMES.map((value) => ({ value, label: t(`settings.theme.${value}`) }))}
      />
      <ChoiceRow
        setting="reducedMotion"
        label="settings.motion"
        name="settings.motion.name"
        options={MOTIONS.map((value) => ({ value, label: t(`settings.motion.${value}`) }))}
      />
    </>
  )
}

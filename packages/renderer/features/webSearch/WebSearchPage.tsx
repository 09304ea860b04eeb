import { useText } from '../../base/i18n/text.ts'
import { Field } from '../../base/kit/Field.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { PreferenceField } from '../../base/kit/PreferenceField.tsx'
import { Select } from '../../base/kit/Select.tsx'
import { SettingsSectionTitle } from '../../base/kit/SettingRow.tsx'
import { preferences, setPreference } from '../../base/state/preferences.ts'
import { accessStore } from '../modelAccess/accessStore.ts'

const WORKING_WITHOUT_KEY = ['deepseek', 'auto', 'duckduckgo'] as const
const NEEDING_A_KEY = [
  { value: 'tavily', label: 'Tavily' },
  { value: 'serper', label: 'Serper' },
  { value: 'brave', label: 'Brave' },
]

export function WebSearchPage() {
  const t = useText()
  const provider = preferences((state) => state.webSearchProvider)
  const hasKey = preferences((state) => state.webSearchApiKey.trim() !== '')
  const hasAccountService = accessStore((state) => state.hasAccountService)
  const lackingKey = !hasKey && NEEDING_A_KEY.find(({ value }) => value === provider)
  return (
    <>
      <SettingsSectionTitle>{t('webSearch.heading')}</SettingsSectionTitle>
      <div className="settings__form">
        <Field label={t('webSearch.provider')}>
          <Select<string>
            ariaLabel={t('webSearch.provider')}
            options={[
              ...WORKING_WITHOUT_KEY.map((value) => ({ value, label: t(`webSearch.provider.${value}`) })),
              ...NEEDING_A_KEY,
            ]}
            value={provider}
            onChange={(value) => setPreference('webSearchProvider', value)}
          />
        </Field>
        <PreferenceField
          setting="webSearchApiKey"
          label={t('webSearch.key')}
          placeholder={t('webSearch.key.placeholder')}
        />
        {lackingKey && <Note>{t('webSearch.key.missing', { name: lackingKey.label })}</Note>}
        <Note>
          {hasAccountService && t('webSearch.note.account')}
          {t('webSearch.note')}
        </Note>
      </div>
    </>
  )
}

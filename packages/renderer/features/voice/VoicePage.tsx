import { useText } from '../../base/i18n/text.ts'
import { Field } from '../../base/kit/Field.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { PreferenceField } from '../../base/kit/PreferenceField.tsx'
import { Select } from '../../base/kit/Select.tsx'
import { preferences } from '../../base/state/preferences.ts'
import { accessStore } from '../modelAccess/accessStore.ts'
import { chooseSpeechService, isSpeechService, STT_PROVIDERS } from './speechServices.ts'

export function VoicePage() {
  const t = useText()
  const { sttProvider, sttApiKey, sttBaseURL, sttModel } = preferences()
  const hasAccountService = accessStore((state) => state.hasAccountService)
  const offered = Object.keys(STT_PROVIDERS)
    .filter(isSpeechService)
    .filter((id) => id !== 'account' || hasAccountService)
  const service = offered.find((id) => id === sttProvider)
  const needsKey = service && service !== 'account'
  const isCustom = service === 'custom'
  return (
    <div className="settings__form">
      <h3>{t('voice.heading')}</h3>
      <Field label={t('voice.service')}>
        <Select
          ariaLabel={t('voice.service')}
          placeholder={t('voice.service.choose')}
          options={offered.map((value) => ({ value, label: t(`voice.service.${value}`) }))}
          value={service}
          onChange={(id) => id && chooseSpeechService(id)}
        />
      </Field>
      {needsKey && (
        <PreferenceField
          setting="sttApiKey"
          label={t('voice.key')}
          placeholder={t('voice.key.placeholder')}
        />
      )}
      {isCustom && (
        <>
          <PreferenceField
            setting="sttBaseURL"
            label={t('voice.baseURL')}
            placeholder="https://your-server/v1"
          />
          <PreferenceField setting="sttModel" label={t('voice.model')} placeholder="whisper-1" />
        </>
      )}
      {needsKey && !sttApiKey.trim() && (
        <Note tone="error">{t('voice.key.missing', { name: t(`voice.service.${service}`) })}</Note>
      )}
      {isCustom && !(sttBaseURL.trim() && sttModel.trim()) && (
        <Note tone="error">{t('voice.custom.incomplete')}</Note>
      )}
      <Note>{service && t(`voice.hint.${service}`)}</Note>
      <Note>{t('voice.howTo')}</Note>
      <Note>{t('voice.privacy')}</Note>
    </div>
  )
}

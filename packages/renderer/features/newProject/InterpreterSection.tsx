import {
  type InterpreterList,
  LANGUAGE_LABELS,
  RUN_LANGUAGES,
  type RunLanguage,
} from '@larkspan/core/types/interpreters.ts'
import { useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { Select } from '../../base/kit/Select.tsx'
import type { InterpreterChoice } from './interpreters.ts'

interface InterpreterSectionProps {
  typeLanguage: RunLanguage | 'auto'
  /** Absent until the user has chosen; the active interpreter shows meanwhile. */
  choice: InterpreterChoice | undefined
  onChoose(choice: InterpreterChoice): void
}

export function InterpreterSection({ typeLanguage, choice, onChoose }: InterpreterSectionProps) {
  const t = useText()
  const [lists, setLists] = useState<Record<RunLanguage, InterpreterList>>()
  useEffect(() => void bridge.interpreters.list().then(setLists, ignoreFailure), [])
  if (!lists) return null

  const language = typeLanguage === 'auto' ? choice?.language : typeLanguage
  const list = language && lists[language]
  const options = (list?.items ?? []).map(({ path, label, source, venv }) => ({
    value: path,
    label: label + (source === 'manual' ? t('newProject.manual') : '') + (venv ? t('newProject.venv') : ''),
  }))
  return (
    <section>
      <h4>{t('newProject.runtime')}</h4>
      <div className="new-project__runtime">
        {typeLanguage === 'auto' && (
          <>
            {t('newProject.language')}
            <Select
              size="sm"
              ariaLabel={t('newProject.runLanguage')}
              options={RUN_LANGUAGES.map((value) => ({ value, label: LANGUAGE_LABELS[value] }))}
              value={language}
              onChange={(language) => onChoose({ language, path: lists[language].active ?? '' })}
            />
          </>
        )}
        {t('newProject.interpreter')}
        <Select
          size="sm"
          ariaLabel={t('newProject.interpreter')}
          options={[{ value: '', label: t('newProject.autoDetect') }, ...options]}
          value={choice?.path ?? list?.active ?? ''}
          onChange={(path) => language && onChoose({ language, path })}
        />
      </div>
      <small>{t('newProject.interpreterNote')}</small>
    </section>
  )
}

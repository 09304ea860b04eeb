/** The Models page of the Settings dialog. */
import { Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { useKeptState } from '../../base/kit/useKeptState.ts'
import { preferences } from '../../base/state/preferences.ts'
import { loadProviders } from '../modelAccess/models.ts'
import { AddModelForm } from './AddModelForm.tsx'
import { CustomModelRow } from './CustomModelRow.tsx'
import { EMPTY_FORM } from './modelForm.ts'
import './models.css'

export function CustomModelEditor() {
  const t = useText()
  const models = preferences((state) => state.customModels)
  // Who comes here without a model has come to add one.
  const [isAdding, setAdding] = useState(models.length === 0)
  const [form, setForm] = useKeptState('model', EMPTY_FORM)
  useEffect(() => void loadProviders(), [])

  return (
    <div className="ui-stack custom-models">
      <header>
        <h3>{t('ai.custom.title')}</h3>
        <p className="ui-note">{t('ai.custom.subtitle')}</p>
      </header>
      {models.length > 0 && (
        <ul>
          {models.map((model) => (
            <CustomModelRow key={model.id} model={model} />
          ))}
        </ul>
      )}
      {/* Alone in their frame, the button and the form hand each other the focus. */}
      <div className="ui-stack">
        {isAdding ? (
          <AddModelForm form={form} onChange={setForm} onClose={() => setAdding(false)} />
        ) : (
          <Button variant="outline" icon={<Plus />} onClick={() => setAdding(true)}>
            {t('ai.custom.addButton')}
          </Button>
        )}
      </div>
    </div>
  )
}

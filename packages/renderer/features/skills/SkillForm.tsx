import type { SkillEntry, SkillFields } from '@larkspan/core/types/skills.ts'
import { Plus } from 'lucide-react'
import { type ChangeEvent, type SubmitEvent, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { Input } from '../../base/kit/Input.tsx'
import { useLastingState } from '../../base/kit/useKeptState.ts'
import { skillsStore } from './skillsStore.ts'

const EMPTY: SkillFields = { name: '', description: '', prompt: '' }

interface SkillFormProps {
  /** Absent for a new skill. */
  edited?: SkillEntry
  takesFocus: boolean
  onDone(): void
}

export function SkillForm({ edited, takesFocus, onDone }: SkillFormProps) {
  const t = useText()
  // When the form opens, what was written of a skill that has changed since is out of date. Switching one off changes none
  // of this, and a form that is open keeps what is being written.
  const [key] = useState(`skill ${edited ? JSON.stringify({ ...edited, enabled: undefined }) : ''}`)
  const [fields, setFields, dropFields] = useLastingState<SkillFields>(key, edited ?? EMPTY)
  const [error, setError] = useState<string>()

  async function submit(event: SubmitEvent) {
    event.preventDefault()
    const trimmed = {
      name: fields.name.trim(),
      description: fields.description.trim(),
      prompt: fields.prompt.trim(),
    }
    if (!trimmed.name) return setError(t('skills.nameEmpty'))
    if (!trimmed.prompt) return setError(t('skills.promptEmpty'))
    const { addSkill, updateSkill } = skillsStore.getState()
    const refusal = await (edited ? updateSkill(edited.id, trimmed) : addSkill(trimmed))
    setError(refusal)
    if (refusal) return
    end()
  }

  function end() {
    dropFields()
    onDone()
  }

  const field = (key: keyof SkillFields) => ({
    'aria-label': t(`skills.${key}`),
    placeholder: t(`skills.${key}`),
    value: fields[key],
    onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      setFields({ ...fields, [key]: event.target.value }),
  })
  return (
    <form className="skills__form" onSubmit={submit}>
      <b>{t(edited ? 'skills.editing' : 'skills.add')}</b>
      <Input autoFocus={takesFocus} {...field('name')} />
      <Input {...field('description')} />
      <textarea className="ui-input" rows={4} {...field('prompt')} />
      {error && (
        <p className="settings__error" role="alert">
          {error}
        </p>
      )}
      <div>
        <Button type="submit" icon={edited ? undefined : <Plus />}>
          {t(edited ? 'skills.save' : 'skills.add')}
        </Button>
        {edited && (
          <Button variant="ghost" onClick={end}>
            {t('dialog.cancel')}
          </Button>
        )}
      </div>
    </form>
  )
}

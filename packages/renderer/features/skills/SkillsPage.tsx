import './skills.css'
import type { SkillEntry } from '@larkspan/core/types/skills.ts'
import { ChevronUp, Pencil, Plus, Trash2 } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { toolchainAPI } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { askToConfirm } from '../../base/kit/askToConfirm.ts'
import { Button } from '../../base/kit/Button.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { SettingsSectionTitle } from '../../base/kit/SettingRow.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { Toggle } from '../../base/kit/Toggle.tsx'
import { SkillForm } from './SkillForm.tsx'
import { isEditable, skillsStore } from './skillsStore.ts'

export function SkillsPage() {
  const t = useText()
  const skills = skillsStore((state) => state.skills)
  const [isAdding, setIsAdding] = useState(false)
  const [editedId, setEditedId] = useState<string>()
  const editButton = useRef<HTMLElement>(null)
  const [brokenFiles, setBrokenFiles] = useState<string[]>([])
  useEffect(() => {
    const look = () => void toolchainAPI.skills.listBroken().then(setBrokenFiles, ignoreFailure)
    look()
    return toolchainAPI.skills.onChanged(look)
  }, [])

  const edited = skills.find(({ id }) => id === editedId)
  const showsNewForm = isAdding && !edited
  function switchForm() {
    setIsAdding(!showsNewForm)
    setEditedId(undefined)
  }
  function endEdit() {
    if (edited) editButton.current?.focus()
    setEditedId(undefined)
  }

  return (
    <div className="skills">
      <header className="settings__heading">
        <SettingsSectionTitle>{t('skills.heading')}</SettingsSectionTitle>
        {skills.length > 0 && (
          <Button size="sm" icon={showsNewForm ? <ChevronUp /> : <Plus />} onClick={switchForm}>
            {t(showsNewForm ? 'skills.collapse' : 'skills.add')}
          </Button>
        )}
      </header>
      {skills.map((skill) => (
        <SkillRow
          key={skill.id}
          skill={skill}
          onEdit={(button) => {
            editButton.current = button
            setEditedId(skill.id)
          }}
        />
      ))}
      {brokenFiles.map((path) => (
        <p key={path} className="settings__note skills__broken">
          {t('skills.broken', { path })}
        </p>
      ))}
      {skills.length === 0 && <p className="settings__note">{t('skills.empty')}</p>}
      {(isAdding || edited || skills.length === 0) && (
        <SkillForm key={edited?.id} edited={edited} takesFocus={isAdding || !!edited} onDone={endEdit} />
      )}
      <p className="settings__note">{t('skills.howTo')}</p>
    </div>
  )
}

function SkillRow({ skill, onEdit }: { skill: SkillEntry; onEdit(button: HTMLElement): void }) {
  const t = useText()
  const { id, name, description, enabled, source, readOnly } = skill
  const { toggleSkill, removeSkill } = skillsStore.getState()
  const isOfPlugin = source === 'plugin'

  async function remove() {
    if (await askToConfirm(t('skills.delete'), t('skills.deleteQuestion', { name })))
      report(await removeSkill(id))
  }

  return (
    <div className="skills__row">
      <span title={t(isOfPlugin ? 'skills.alwaysOn' : 'skills.toggle')}>
        <Toggle
          ariaLabel={name}
          checked={enabled}
          disabled={isOfPlugin}
          onChange={(isOn) => toggleSkill(id, isOn).then(report)}
        />
      </span>
      <div>
        <p title={name}>
          <b>{name}</b>{' '}
          {(isOfPlugin || readOnly) && <small>{t(isOfPlugin ? 'skills.ofPlugin' : 'skills.isShared')}</small>}
        </p>
        <p title={description}>
          <small>{description || t('skills.noDescription')}</small>
        </p>
      </div>
      {isEditable(skill) && (
        <>
          <IconButton
            size="sm"
            label={t('skills.edit')}
            icon={<Pencil />}
            onClick={(event) => onEdit(event.currentTarget)}
          />
          <IconButton size="sm" label={t('skills.delete')} icon={<Trash2 />} onClick={remove} />
        </>
      )}
    </div>
  )
}

function report(refusal: string | undefined): void {
  if (refusal) showToast(refusal)
}

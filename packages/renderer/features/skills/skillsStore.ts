/** The skills, as the core process last listed them. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { errorText, type Result } from '@larkspan/core/result.ts'
import type { SkillEntry, SkillFields } from '@larkspan/core/types/skills.ts'
import { bridge, toolchainAPI } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'

/** Why a change was not made; nothing when it was. */
type Refusal = Promise<string | undefined>

interface SkillsState {
  skills: SkillEntry[]
  loadSkills(): Promise<void>
  addSkill(fields: SkillFields): Refusal
  updateSkill(id: string, fields: SkillFields): Refusal
  removeSkill(id: string): Refusal
  toggleSkill(id: string, enabled: boolean): Refusal
}

export const isEditable = ({ source, readOnly }: SkillEntry): boolean => source === 'user' && !readOnly

let latestListing = 0

export const skillsStore = makeStore<SkillsState>((set, get) => {
  async function change(request: Promise<Result>): Refusal {
    const refusal = await request.then((answer) => (answer.ok ? undefined : answer.error), errorText)
    await get().loadSkills()
    return refusal
  }

  async function write({ name, description, prompt }: SkillFields, id?: string): Refusal {
    if (!name || !description || !prompt) return t('skills.fieldsRequired')
    const isTaken = !id && get().skills.some((skill) => isEditable(skill) && skill.name === name)
    return isTaken
      ? t('skills.exists', { name })
      : change(toolchainAPI.skills.add(name, description, prompt, id))
  }

  return {
    skills: [],
    async loadSkills() {
      const mine = ++latestListing
      const skills = await toolchainAPI.skills.list().catch(ignoreFailure)
      if (skills && mine === latestListing) set({ skills })
    },
    addSkill: (fields) => write(fields),
    updateSkill: (id, fields) => write(fields, id),
    removeSkill: (id) => change(toolchainAPI.skills.remove(id)),
    toggleSkill: (id, enabled) => change(toolchainAPI.skills.toggle(id, enabled)),
  }
})

export function followSkills(): () => void {
  const { loadSkills } = skillsStore.getState()
  void loadSkills()
  return joinStops(toolchainAPI.skills.onChanged(loadSkills), bridge.plugins.onChanged(loadSkills))
}

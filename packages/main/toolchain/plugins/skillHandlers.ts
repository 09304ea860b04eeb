/** The page's requests about skills. They stand on this floor because plugins bring skills too. */
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { listBrokenSkillFiles } from '../../workspace/skills/skillFiles.ts'
import {
  addUserSkill,
  getAllSkills,
  migrateConfigSkills,
  removeUserSkill,
  toggleUserSkill,
} from '../../workspace/skills/userSkills.ts'
import { pluginManager } from './manager.ts'

export const skillHandlers = {
  'skills:list': () => {
    migrateConfigSkills()
    return getAllSkills(pluginManager.listActiveManifests())
  },
  'skills:listBroken': listBrokenSkillFiles,
  'skills:add': ({ editedId, ...fields }) => addUserSkill(fields, editedId),
  'skills:remove': ({ name }) => removeUserSkill(name),
  'skills:toggle': ({ name, enabled }) => toggleUserSkill(name, enabled !== false),
} satisfies SomeHandlers

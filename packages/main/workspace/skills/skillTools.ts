/** The user's skills for plugins' tools. A model reads the answers. */
import type { Result } from '@larkspan/core/result.ts'
import { say } from '../../base/say.ts'
import { type InternalMethod, textArg } from '../../base/tools/toolContext.ts'
import { addUserSkill, listUserSkills, removeUserSkill, toggleUserSkill } from './userSkills.ts'

const tell = (result: Result, success: string) => (result.ok ? success : `Error: ${result.error}`)

export const skillTools: Record<string, InternalMethod> = {
  list: () => JSON.stringify(listUserSkills(), null, 2),
  add: ({ name, description, prompt }) =>
    tell(
      addUserSkill({ name: textArg(name), description: textArg(description), prompt: textArg(prompt) }),
      say('skillTools.added', { name: textArg(name) }),
    ),
  remove: ({ name }) =>
    tell(removeUserSkill(textArg(name)), say('skillTools.removed', { name: textArg(name) })),
  toggle: ({ name, enabled }) =>
    tell(
      toggleUserSkill(textArg(name), enabled !== false),
      say(enabled === false ? 'skillTools.off' : 'skillTools.on', { name: textArg(name) }),
    ),
}

/** The user's skills for plugins' tools. A model reads the answers. */
import type { Result } from '@larkspan/core/result.ts'
import { type InternalMethod, textArg } from '../../base/tools/toolContext.ts'
import { addUserSkill, listUserSkills, removeUserSkill, toggleUserSkill } from './userSkills.ts'

const tell = (result: Result, success: string) => (result.ok ? success : `Error: ${result.error}`)

export const skillTools: Record<string, InternalMethod> = {
  list: () => JSON.stringify(listUserSkills(), null, 2),
  add: ({ name, description, prompt }) =>
    tell(
      addUserSkill({ name: textArg(name), description: textArg(description), prompt: textArg(prompt) }),
      `已添加用户技能「${name}」，输入 / 或技能名即可触发（提示重启软件后生效）`,
    ),
  remove: ({ name }) => tell(removeUserSkill(textArg(name)), `已删除用户技能「${name}」`),
  toggle: ({ name, enabled }) =>
    tell(
      toggleUserSkill(textArg(name), enabled !== false),
      `用户技能「${name}」${enabled === false ? '已停用' : '已启用'}`,
    ),
}

/** The list of skills from which the model chooses. */
import { cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import { wrapUntrustedFrame } from '@larkspan/engine/context/untrusted.ts'
import { pluginManager } from '../../toolchain/plugins/manager.ts'
import { getAllSkills } from '../../workspace/skills/userSkills.ts'

const MAX_SKILLS = 20
const MAX_DESCRIPTION_CHARS = 120
const HOW_TO_USE =
  'Load a skill\'s body by its name with the skill tool; the user can also trigger one with "/技能名". A skill is an instruction that the user has configured: follow it, but with LOWER priority than the user\'s explicit request.'

let retained = { canonical: '', text: '' }

/** Changes only when a listed id or description does: less is not worth a miss of the services' caches. */
export function skillsSection(): string {
  const catalog = buildSkillCatalog()
  if (catalog.canonical !== retained.canonical) retained = catalog
  return retained.text
}

export function buildSkillCatalog(): { canonical: string; text: string } {
  const skills = getAllSkills(pluginManager.listActiveManifests()).filter(({ enabled }) => enabled !== false)
  if (skills.length === 0) return { canonical: '', text: '' }
  const listed = skills.slice(0, MAX_SKILLS).map(({ id, name, description }) => ({
    id,
    name,
    description: cutWithEllipsis(description, MAX_DESCRIPTION_CHARS),
  }))
  const lines = listed.map(
    ({ id, name, description }) => `- ${id}：${description}${name && name !== id ? `（${name}）` : ''}`,
  )
  if (skills.length > MAX_SKILLS)
    lines.push(`… 及另外 ${skills.length - MAX_SKILLS} 个技能（用 skill_list 查看全部）`)
  return {
    canonical: listed.map(({ id, description }) => `${id}|${description}`).join('\n'),
    text: `## AVAILABLE SKILLS\n${wrapUntrustedFrame('available_skills', lines.join('\n'))}\n${HOW_TO_USE}\n\n`,
  }
}

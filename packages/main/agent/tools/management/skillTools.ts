/** The tools that load a skill, and that manage the user's own. */
import { contentArg } from '@larkspan/core/agent/contentArg.ts'
import { toolError } from '@larkspan/core/agent/toolError.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool, SessionToolFacts } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import { requiredArg, trimmedArg } from '../../../base/tools/toolArgs.ts'
import { pluginManager } from '../../../toolchain/plugins/manager.ts'
import {
  addUserSkill,
  getAllSkills,
  listUserSkills,
  removeUserSkill,
  toggleUserSkill,
} from '../../../workspace/skills/userSkills.ts'

const skillId = schema.string('The id of the skill, as skill_list shows it.')
/**
 * As with the servers, a fact that is not known counts as having skills.
 */
const hasSkills = (facts: SessionToolFacts) => facts.hasSkills !== false

export const skillTools: AgentTool[] = [
  {
    name: 'skill_add',
    description:
      'Add a user skill, written as skills/<name>/SKILL.md. The user triggers it from the input box with / or by its name. Its body may use the placeholders {activeFile}, {board}, {port}, {workspace} and {projectName}.',
    parameters: schema.object(
      {
        name: schema.string('In English, lower-case kebab-case.'),
        description: schema.string('One line, shown in the / list.'),
        prompt: schema.string('The instructions.'),
      },
      ['name', 'description', 'prompt'],
    ),
    // What makes a name acceptable is left to `addUserSkill`, whose error goes back to the model.
    // The answer repeats the name as given, though the id may differ: "Review Pins" is stored as
    // "review-pins".
    run(args) {
      const name = trimmedArg(args.name)
      const added = addUserSkill({
        name,
        description: trimmedArg(args.description),
        prompt: contentArg(args.prompt),
      })
      if (!added.ok) return toolError(added.error)
      return say('skillTool.added', { name })
    },
  },
  {
    name: 'skill_list',
    description:
      'List the skills: id, name, description and whether enabled. The catalogue of skills already stands in the system prompt under "AVAILABLE SKILLS".',
    parameters: schema.object({}),
    run() {
      // The prompt is taken out, since the list is for choosing and `skill` loads the body.
      // `readOnly` is filled in where it is missing, so each entry has it.
      const skills = listUserSkills().map(({ prompt: _, readOnly = false, ...skill }) => ({
        ...skill,
        readOnly,
      }))
      return JSON.stringify(skills, null, 2)
    },
  },
  {
    name: 'skill',
    description:
      'Load the full body of a skill by its id (such as "review-arduino", "shared:xxx" or "pluginId:skillName"). A skill ranks below the explicit request of the user.',
    parameters: schema.object({ name: skillId }, ['name']),
    run(args) {
      const name = requiredArg('skill', args, 'name', say('skillTool.whichToLoad'))
      // Searches the skills of active plugins along with the others, so one that belongs to a
      // stopped plugin is not found. Id and name are tried together, and the first skill that
      // matches either is taken.
      const skill = getAllSkills(pluginManager.listActiveManifests()).find(
        (each) => each.id === name || each.name === name,
      )
      if (!skill) return notFound(name)
      // A body of nothing but white space gets a notice instead of an empty answer.
      const text = skill.prompt.trim() || say('skillTool.empty')
      return say('skillTool.loaded', { name: skill.name, id: skill.id, text })
    },
  },
  {
    name: 'skill_remove',
    description: 'Delete a user skill, with its file.',
    parameters: schema.object({ name: skillId }, ['name']),
    isOffered: hasSkills,
    run(args) {
      const name = trimmedArg(args.name)
      // The id is needed because removal goes by it, while the answer repeats what the caller
      // typed.
      const id = idOfUserSkill(name)
      if (!id) return notFound(name)
      const removed = removeUserSkill(id)
      return removed.ok ? say('skillTool.removed', { name }) : toolError(removed.error)
    },
  },
  {
    name: 'skill_toggle',
    description: 'Enable or disable a user skill. Its file stays.',
    parameters: schema.object({ name: skillId, enabled: schema.boolean('True enables, false disables.') }, [
      'name',
      'enabled',
    ]),
    isOffered: hasSkills,
    run(args) {
      const name = requiredArg('skill_toggle', args, 'name', say('skillTool.whichSkill'))
      const id = idOfUserSkill(name)
      if (!id) return notFound(name)
      // There is no refusal for other values here: whatever does not read as "true" switches the
      // skill off.
      const enabled = trimmedArg(args.enabled) === 'true'
      return toggleUserSkill(id, enabled).ok
        ? say(enabled ? 'skillTool.switchedOn' : 'skillTool.switchedOff', { name })
        : toolError(say('skillTool.notSwitched'))
    },
  },
]

/** The store goes by the folder's name, and reports success for one that is not there. */
function idOfUserSkill(idOrName: string): string | undefined {
  // Ids are searched through completely before names. With one skill of id "a" named "b" and a
  // later one of id "b", the text "b" means the second. Without a match the result is undefined,
  // which callers must turn into `notFound` before they go to the store.
  const skills = listUserSkills()
  return (skills.find(({ id }) => id === idOrName) ?? skills.find(({ name }) => name === idOrName))?.id
}

/**
 * Builds a failed call and does not throw, so a caller has to return it.
 */
const notFound = (name: string) => toolError(say('skillTool.notFound', { name }))

/**
 * The system prompt, in two parts. The static one must stay the same, byte for byte, from turn to turn: the model
 * services cache it. Whatever follows the clock, the board, git or the memories belongs in the dynamic one.
 */
import { errorText } from '@larkspan/core/result.ts'
import { isEmbeddedProject } from '../../toolchain/plugins/isEmbeddedProject.ts'
import { currentState } from './currentState.ts'
import { identity, toolsIntro } from './introduction.ts'
import { memorySection } from './memorySection.ts'
import type { PromptContext, PromptFacts } from './PromptContext.ts'
import { productRules } from './productRules.ts'
import { productState } from './productState.ts'
import { projectInstructions } from './projectInstructions.ts'
import { protocols } from './protocols.ts'
import { skillsSection } from './skillCatalog.ts'

/** Its text carries its own line ends. */
type PromptSection = (context: PromptContext) => string | Promise<string>

/** In the order of the text. */
const STATIC_SECTIONS: PromptSection[] = [
  identity,
  toolsIntro,
  projectInstructions,
  productRules,
  skillsSection,
  protocols,
]
const DYNAMIC_SECTIONS: PromptSection[] = [currentState, productState, memorySection]

export interface SystemPromptParts {
  static: string
  dynamic: string
}

/** Never fails: a section that cannot be made is left out. */
export async function buildSystemPrompt(facts: PromptFacts): Promise<SystemPromptParts> {
  const projectType = facts.project?.projectType ?? 'generic'
  const context = { ...facts, projectType, isEmbedded: isEmbeddedProject(projectType) }
  const [dynamic, fixed] = await Promise.all([
    render(DYNAMIC_SECTIONS, context),
    render(STATIC_SECTIONS, context),
  ])
  return { static: fixed, dynamic }
}

async function render(sections: PromptSection[], context: PromptContext): Promise<string> {
  const texts = sections.map((section) =>
    Promise.try(section, context).catch((error) => {
      console.warn(`[Prompt] ${section.name} is left out:`, errorText(error))
      return ''
    }),
  )
  return (await Promise.all(texts)).join('')
}

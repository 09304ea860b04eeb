/** The tools of long-term memory. */
import { MEMORY_TYPES } from '@larkspan/core/types/memory.ts'
import { wrapUntrustedFrame } from '@larkspan/engine/context/untrusted.ts'
import {
  forgetMemory,
  listMemories,
  readMemory,
  rememberMemory,
} from '@larkspan/engine/memory/memoryStore.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import { textArg } from '../../../base/tools/toolContext.ts'

/**
 * The store makes the slug, not this tool, and `run` only turns loose model arguments into text
 * for it. A refusal of the store, such as that of blank content, reaches the model as an error
 * text.
 */
export const rememberTool: AgentTool = {
  name: 'remember',
  description:
    'Store a long-term memory that later sessions are given: a preference of the user, a fact about a project, a convention. A memory of the same name is replaced. Never store secrets, passing state, trivia, or what the code and git already show.',
  parameters: schema.object(
    {
      name: schema.string('A short name.'),
      description: schema.string('One line for the index of memories.'),
      content: schema.string('The memory itself.'),
      type: schema.oneOf(
        MEMORY_TYPES,
        'user: a preference; feedback: a correction; project: a fact about one project; reference (default): material to look things up in.',
      ),
    },
    ['name', 'description', 'content'],
  ),
  // Models sometimes send structured content instead of a string. An object is kept as its JSON,
  // so { led: 2 } is stored as {"led":2}; null and plain values go through textArg.
  run({ name, description, content, type }) {
    const { title, slug } = rememberMemory({
      name: textArg(name),
      description: textArg(description),
      content: typeof content === 'object' && content ? JSON.stringify(content) : textArg(content),
      type,
    })
    return say('remember.done', { title, slug })
  },
}

export const forgetTool: AgentTool = {
  name: 'forget',
  description: 'Delete a long-term memory by its exact name.',
  parameters: schema.object({ name: schema.string('The name of the memory.') }, ['name']),
  run(args) {
    const name = textArg(args.name)
    // The store's answer picks the text, so deleting the same name twice gives "not found" the
    // second time and does not fail.
    return say(forgetMemory(name) ? 'forget.done' : 'forget.notFound', { name })
  },
}

export const listMemoriesTool: AgentTool = {
  name: 'list_memories',
  description:
    'List the saved long-term memories: number, title and description. With a name, read all of that one.',
  parameters: schema.object({ name: schema.string('The name of the memory to read.') }),
  run(args) {
    const name = textArg(args.name)
    // No name means the list, which is why the schema does not require one.
    if (!name) return listMemories()
    const text = readMemory(name)
    // Stored text is framed as untrusted, since it was written in earlier sessions and must be
    // read as data. A missing or empty memory shares the not-found text of `forget`.
    return text ? wrapUntrustedFrame('untrusted-memory-boundary', text) : say('forget.notFound', { name })
  },
}

import type { AgentTool } from '../../base/tools/AgentTool.ts'
import { schema } from '../../base/tools/schema.ts'

/** The engine hands its calls to the host's sub-agent. */
export const taskTool: AgentTool = {
  name: 'task',
  description:
    'Delegate a research task to a sub-agent that can only read and search, so that a wide look at many files does not fill your context. It knows nothing of this conversation. It answers with a structured report of a summary, its findings (with file:line evidence), the files, open questions and its confidence.',
  parameters: schema.object({ description: schema.string('The self-contained research task.') }, [
    'description',
  ]),
}

import type { AgentTool } from '../../base/tools/AgentTool.ts'
import { schema } from '../../base/tools/schema.ts'

/** The engine hands its calls to the host's sub-agent. */
export const taskTool: AgentTool = {
  name: 'task',
  description:
    'Delegate a research task to a sub-agent that can only read and search, so that a wide look at many files does not fill your context. It knows nothing of this conversation. It answers with a structured report under the headings "结论摘要", "发现" (with file:line evidence), "涉及文件", "未决问题" and "置信度".',
  parameters: schema.object({ description: schema.string('The self-contained research task.') }, [
    'description',
  ]),
}

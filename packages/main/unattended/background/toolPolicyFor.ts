/** What a background run may call: tools that read, and in a copy those that write files. Never a command. */
import { toolsThat, WRITE_ALLOWED_TOOLS } from '@larkspan/core/agent/toolFacts.ts'
import type { AgentRunMode } from '@larkspan/core/unattended/agentRun.ts'
import type { ToolPolicy } from '../../agent/turn/Turn.ts'

const BACKGROUND_TOOLS = toolsThat(({ unattended }) => unattended.includes('background'))

export const mayCall = (mode: AgentRunMode, name: string): boolean =>
  BACKGROUND_TOOLS.includes(name) || (mode === 'write' && WRITE_ALLOWED_TOOLS.includes(name))

export function toolPolicyFor(mode: AgentRunMode): ToolPolicy {
  const refusal = (name: string) => ({
    text: `BLOCKED_BY_BACKGROUND_POLICY: 后台${mode === 'write' ? '可写' : '只读'}任务不允许调用 ${name}。请改用允许的工具，或停止任务。`,
    failed: true,
  })
  return {
    choose: (catalogue) => catalogue.filter(({ name }) => mayCall(mode, name)),
    gate: (execute) => async (name, args, event) =>
      mayCall(mode, name) ? execute(name, args, event) : refusal(name),
  }
}

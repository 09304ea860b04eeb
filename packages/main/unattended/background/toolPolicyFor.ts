/** What a background run may call: tools that read, and in a copy those that write files. Never a command. */
import { toolsThat, WRITE_ALLOWED_TOOLS } from '@larkspan/core/agent/toolFacts.ts'
import type { AgentRunMode } from '@larkspan/core/unattended/agentRun.ts'
import type { ToolPolicy } from '../../agent/turn/Turn.ts'
import { say } from '../../base/say.ts'

const BACKGROUND_TOOLS = toolsThat(({ unattended }) => unattended.includes('background'))

export const mayCall = (mode: AgentRunMode, name: string): boolean =>
  BACKGROUND_TOOLS.includes(name) || (mode === 'write' && WRITE_ALLOWED_TOOLS.includes(name))

export function toolPolicyFor(mode: AgentRunMode): ToolPolicy {
  const refusal = (name: string) => ({
    text: say(mode === 'write' ? 'background.onlyWritesFiles' : 'background.onlyReads', { name }),
    failed: true,
  })
  return {
    choose: (catalogue) => catalogue.filter(({ name }) => mayCall(mode, name)),
    gate: (execute) => async (name, args, event) =>
      mayCall(mode, name) ? execute(name, args, event) : refusal(name),
  }
}

/** What a run that nobody watches may do: the tools of its tier, and nothing that needs anybody's consent. */
import { toolError } from '@larkspan/core/agent/toolError.ts'
import { READ_ONLY_TOOLS, WRITE_ALLOWED_TOOLS } from '@larkspan/core/agent/toolFacts.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { ToolDef } from '@larkspan/core/types/chat.ts'
import type { HostInteraction } from '@larkspan/engine/run/AgentRunnerOptions.ts'
import type { ExecuteTool } from '../../../agent/tools/createExecuteTool.ts'
import type { ToolPolicy } from '../../../agent/turn/Turn.ts'
import { say } from '../../../base/say.ts'
import { schema } from '../../../base/tools/schema.ts'
import { trimmedArg } from '../../../base/tools/toolArgs.ts'
import { log } from '../log.ts'
import type { RunMeter } from './RunMeter.ts'

const MAX_REASON_CHARS = 200

/** Not the chat's tool of that name, which can stop other tasks. */
const END_THIS_TASK: ToolDef = {
  name: 'schedule_cancel',
  description:
    'End **this** scheduled task (the one you are running as right now). Call it when the condition you were created to watch is met, or when you judge the task should not keep firing. It only ends the current task, and takes effect after this run finishes. A task that never ends keeps firing on its schedule and spends credits.',
  parameters: schema.object({
    reason: schema.string('Short reason the task is ending (shown to the user in the inbox)'),
    id: schema.string('Ignored — a headless run can only end the task it is running as.'),
  }),
}

export class RunGate implements ToolPolicy {
  /** Set when the run has asked for a consent. It goes on without, and ends as suspended. */
  suspendedReason: string | undefined
  hasEndedTask = false
  readonly #isWritable: boolean
  readonly #tier: readonly string[]
  readonly #meter: RunMeter
  #shown: ToolDef[] = []

  constructor(isWritable: boolean, meter: RunMeter) {
    this.#isWritable = isWritable
    this.#tier = isWritable ? WRITE_ALLOWED_TOOLS : READ_ONLY_TOOLS
    this.#meter = meter
  }

  choose(catalogue: ToolDef[]): ToolDef[] {
    this.#shown = [...catalogue.filter(({ name }) => this.#tier.includes(name)), END_THIS_TASK]
    return this.#shown
  }

  gate(execute: ExecuteTool): ExecuteTool {
    return async (name, args, event) => {
      if (name === END_THIS_TASK.name)
        return this.#endTask(cutText(trimmedArg(args.reason), MAX_REASON_CHARS))
      const refusal = this.#refusalOf(name)
      if (refusal) return toolError(refusal)
      return this.#meter.admitsToolCall() ? execute(name, args, event) : toolError(`${this.#meter.hit}`)
    }
  }

  readonly absentUser: HostInteraction = {
    requestToolDecision: async ({ name }) => {
      // No consent would let a tool outside the tier through, so nobody need be called for it.
      const refusal = this.#refusalOf(name)
      if (refusal) return { action: 'feedback', feedback: `Error: ${refusal}` }
      this.suspendedReason = say('schedule.run.needsConsent', { tool: name })
      log(`无人值守：${this.suspendedReason} → 拒绝并挂起`)
      return { action: 'reject', feedback: say('unattended.noConsent') }
    },
    requestPlanApproval: async () => ({
      action: 'reject',
      feedback: say('unattended.noPlans'),
    }),
    requestUserAnswers: async () => ({ answers: null }),
  }

  #endTask(reason: string): string {
    this.hasEndedTask = true
    log(`任务调用了 schedule_cancel → 本次运行结束后不再自动触发${reason && `（原因：${reason}）`}`)
    return say('unattended.ended', { reason: reason && say('unattended.endReason', { reason }) })
  }

  #refusalOf(name: string): string | undefined {
    if (this.#shown.some((tool) => tool.name === name)) return undefined
    const refusal = say(`unattended.${this.#isWritable ? 'writes' : 'reads'}.${this.#kindOf(name)}`, { name })
    log(refusal)
    return refusal
  }

  #kindOf(name: string): 'mcp' | 'plugin' | 'hidden' | 'other' {
    if (name.startsWith('mcp__')) return 'mcp'
    if (name.startsWith('plugin_')) return 'plugin'
    return this.#tier.includes(name) ? 'hidden' : 'other'
  }
}

/** The policies that every run adds to the global ones: the permission decision, and the user's hooks after a call. */
import { toolError } from '@larkspan/core/agent/toolError.ts'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { runPostToolUseHooks } from '../../hooks/toolHooks.ts'
import { computeNeedsConfirm, isPlanGated } from '../../permissions/permissionPolicy.ts'
import { createToolPipeline, type ToolPipeline } from '../../pipeline/toolPipeline.ts'
import { normalizeToolResult } from '../../results/normalizeToolResult.ts'
import type { AgentRunnerOptions } from '../AgentRunnerOptions.ts'
import { resultNotes } from '../notes.ts'

export function createRunPipeline(options: AgentRunnerOptions, isCancelled: () => boolean): ToolPipeline {
  const pipeline = createToolPipeline()
  pipeline.registerPre(({ name, ...context }) => {
    const obstacle = options.whyNotCallable?.(name, context.args)
    if (obstacle) return { ...obstacle, action: 'reject', reason: toolError(obstacle.reason).text }
    const forceConfirm = options.getToolForceConfirm?.(name, context.args)
    const input = { ...context, toolName: name, forceConfirm }
    if (isPlanGated(input)) return { action: 'reject', reason: toolError(agentText('call.planFirst')).text }
    return computeNeedsConfirm(input)
      ? { action: 'confirm', reason: resultNotes.needsConfirm }
      : { action: 'allow' }
  })
  pipeline.registerPost(async ({ name, args, effectiveArgs = args }, raw) => {
    const result = normalizeToolResult(raw, name)
    await runPostToolUseHooks(name, effectiveArgs, result, isCancelled)
    return result
  })
  return pipeline
}

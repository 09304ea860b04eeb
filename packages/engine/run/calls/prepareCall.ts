/** Deciding about a call before it runs. The hooks come first, so the decision, the user and the tool see the same. */

import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import type { Fields } from '@larkspan/core/json/jsonFields.ts'
import type { ToolCall } from '@larkspan/core/types/chat.ts'
import type { ToolCategory } from '@larkspan/core/types/permissions.ts'
import { type PreToolUseOutcome, runPreToolUseHooks } from '../../hooks/toolHooks.ts'
import {
  type ApprovalAuditEntry,
  recordApprovalDecision,
  recordApprovalOutcome,
} from '../../permissions/approvalAudit.ts'
import { denialKeyFor, sessionScopeOf } from '../../permissions/permissionPolicy.ts'
import type { PolicyDecision, ToolCallContext } from '../../pipeline/toolPipeline.ts'
import { modeNow } from '../mode.ts'
import type { Run } from '../Run.ts'
import { ignoringFailure } from '../report.ts'

export interface PreparedCall {
  /** Of the call and of its step. */
  id: string
  name: string
  /** As they will run. */
  args: Fields
  /** As the model sent it. */
  call: ToolCall
  category: ToolCategory
  decision: PolicyDecision
  auditEntry: ApprovalAuditEntry
  permissionPattern?: string
}

export async function prepareCall(run: Run, call: ToolCall): Promise<PreparedCall> {
  const { name } = call
  const id = claimCallId(run, call.id)
  // Without its arguments, which may hold a password or a key.
  console.log(`[Agent] Call ${id}: ${name}`)
  const hooks: PreToolUseOutcome =
    name === 'ask_user' ? { allow: true } : await runPreToolUseHooks(name, call.arguments, run.isCancelled)
  const context = buildCtx(run, name, (hooks.allow && hooks.args) || call.arguments)
  const decision: PolicyDecision = hooks.allow
    ? await run.pipeline.decide(context)
    : { action: 'reject', reason: agentText('call.refusedByHook', { reason: hooks.reason }) }

  const { args, category, mode, planApproved } = context
  const auditEntry = recordApprovalDecision({
    sessionId: run.options.sessionId,
    tool: name,
    category,
    mode,
    planApproved,
    decision: decision.action,
  })
  if (decision.action !== 'confirm')
    recordApprovalOutcome(auditEntry, decision.action === 'allow' ? 'approve' : 'reject')
  const permissionPattern =
    decision.action === 'confirm' ? sessionScopeOf({ ...context, toolName: name }) : undefined
  return { id, name, args, call, category, decision, auditEntry, permissionPattern }
}

/** Some services give no ids or count them anew in each reply; others refuse a conversation that has one twice. */
function claimCallId({ callIds }: Run, given = ''): string {
  let id = given
  for (let number = 1; !id || callIds.has(id); number++) id = `call_${number}`
  callIds.add(id)
  return id
}

/** What the policies get to know of a call, as things stand now. */
export function buildCtx(run: Run, name: string, args: Fields): ToolCallContext {
  const { options } = run
  const targetPath = ignoringFailure(() => options.resolveToolPath?.(name, args))
  return {
    name,
    args,
    category: options.getToolCategory(name),
    mode: modeNow(run),
    planApproved: run.planApproved,
    denialHits: run.denialHits.get(denialKeyFor(name, args)) ?? 0,
    projectPath: options.projectPath,
    workspacePath: options.workspacePath,
    targetPath,
    isSharedTarget: !!targetPath && options.isSharedPath?.(targetPath),
  }
}

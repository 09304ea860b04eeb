/**
 * The policies that every tool call passes. `pre` gives a verdict that later ones can only tighten, `guard` can only
 * veto, `around` wraps the execution, `post` sees and may replace its result. What a policy throws is not caught.
 */
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import type { ToolCallResult, ToolDef } from '@larkspan/core/types/chat.ts'
import type { PermissionInput } from '../permissions/permissionPolicy.ts'

type Args = Record<string, unknown>
type Awaitable<T> = T | Promise<T>

/** One for each call; several calls may run at once, so a policy keeps the state of a call here. */
export interface ToolCallContext extends Omit<PermissionInput, 'toolName' | 'forceConfirm'> {
  name: string
  /** What the tool really received; set just before it runs. */
  effectiveArgs?: Args
}

export interface PolicyDecision {
  action: 'allow' | 'confirm' | 'reject'
  reason?: string
  /** From now on the model is offered these too. */
  addTools?: ToolDef[]
}

export interface ToolPolicies {
  pre: (context: ToolCallContext) => Awaitable<(PolicyDecision & { args?: Args }) | undefined>
  guard: (context: ToolCallContext) => Awaitable<{ reject: boolean; reason?: string } | undefined>
  around: (
    context: ToolCallContext,
    next: (args?: Args) => Promise<ToolCallResult>,
  ) => Awaitable<ToolCallResult>
  post: (context: ToolCallContext, result: ToolCallResult) => Awaitable<ToolCallResult>
}

type PolicyLists = { [Stage in keyof ToolPolicies]: ToolPolicies[Stage][] }

const globalRegistrations = new Set<(lists: PolicyLists) => void>()

/**
 * Adds a policy to every pipeline that is created from now on; returns the function that takes it out again. For hosts with
 * rules of their own: the desktop's stand in `permissions`.
 */
export function registerToolPolicy<Stage extends keyof ToolPolicies>(
  stage: Stage,
  policy: ToolPolicies[Stage],
): () => void {
  const register = (lists: PolicyLists) => void lists[stage].push(policy)
  globalRegistrations.add(register)
  return () => void globalRegistrations.delete(register)
}

export function clearToolPolicies(): void {
  globalRegistrations.clear()
}

export type ToolPipeline = ReturnType<typeof createToolPipeline>

/** The pipeline of one run: the global policies, then its own. */
export function createToolPipeline() {
  const lists: PolicyLists = { pre: [], guard: [], around: [], post: [] }
  for (const register of globalRegistrations) register(lists)
  return {
    registerPre: (policy: ToolPolicies['pre']) => void lists.pre.push(policy),
    registerGuard: (policy: ToolPolicies['guard']) => void lists.guard.push(policy),
    registerAround: (policy: ToolPolicies['around']) => void lists.around.push(policy),
    registerPost: (policy: ToolPolicies['post']) => void lists.post.push(policy),
    decide: (context: ToolCallContext) => decide(lists, context),
    execute: (context: ToolCallContext, core: (args: Args) => Awaitable<ToolCallResult>) =>
      execute(lists, context, core),
  }
}

async function decide({ pre, guard }: PolicyLists, context: ToolCallContext): Promise<PolicyDecision> {
  const confirmations: PolicyDecision[] = []
  for (const policy of pre) {
    const verdict = await policy(context)
    if (verdict?.action === 'reject') return verdict
    if (verdict?.args) context.args = verdict.args
    if (verdict?.action === 'confirm') confirmations.push(verdict)
  }
  for (const policy of guard) {
    const verdict = await policy(context)
    if (verdict?.reject)
      return { action: 'reject', reason: verdict.reason || agentText('call.refusedByGuard') }
  }
  if (confirmations.length === 0) return { action: 'allow' }
  const reasons = confirmations.map(({ reason }) => reason).filter(Boolean)
  return { action: 'confirm', reason: reasons.join('；') || undefined }
}

async function execute(
  { around, post }: PolicyLists,
  context: ToolCallContext,
  core: (args: Args) => Awaitable<ToolCallResult>,
): Promise<ToolCallResult> {
  async function runFrom(level: number, args?: Args): Promise<ToolCallResult> {
    const wrap = around[level]
    if (wrap) return wrap(context, (replaced) => runFrom(level + 1, replaced ?? args))
    context.effectiveArgs = args ?? context.args
    return core(context.effectiveArgs)
  }

  let result = await runFrom(0)
  for (const policy of post) result = await policy(context, result)
  return result
}

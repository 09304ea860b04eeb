/** The user's programs around every tool call: before it they may refuse or rewrite it, after it they only watch. */
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { type Fields, fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'
import type { HookEvent, ToolHookConfig } from '@larkspan/core/types/hooks.ts'
import type { NormalizedToolResult } from '../results/normalizeToolResult.ts'
import { runHook } from './runHook.ts'

/** `args` is absent when no hook ran. */
export type PreToolUseOutcome = { allow: true; args?: Fields } | { allow: false; reason: string }

let readSetting: (key: 'hooks') => unknown = () => undefined

/** The setting is read anew for every call, so a change applies at once. Until this is called there are no hooks. */
export function setHooksConfigSource(reader: (key: 'hooks') => unknown): void {
  readSetting = reader
}

/** The enabled hooks of an event, in the user's order. */
export function getHooks(event: HookEvent): ToolHookConfig[] {
  return listOf(readSetting('hooks')).filter((entry): entry is ToolHookConfig => {
    const hook = fieldsOf(entry)
    return hook.event === event && hook.enabled !== false && firstText(hook.command).trim() !== ''
  })
}

/** Each hook sees the arguments as those before it left them. A stop refuses: a killed hook has allowed nothing. */
export async function runPreToolUseHooks(
  tool: string,
  args: Fields,
  isCancelled = () => false,
): Promise<PreToolUseOutcome> {
  const hooks = hooksFor('PreToolUse', tool)
  if (hooks.length === 0) return { allow: true }
  let rewritten = args
  for (const hook of hooks) {
    const { ok, data } = await runHook(hook, { tool, args: rewritten }, isCancelled)
    if (isCancelled()) return { allow: false, reason: agentText('model.stopped') }
    if (!ok && hook.failMode === 'block') {
      console.warn(`[Hooks] ${hook.name} 执行失败且 failMode=block，阻止工具 ${tool}`)
      return { allow: false, reason: agentText('call.hookBroken', { hook: hook.name }) }
    }
    if (data.action === 'reject')
      return {
        allow: false,
        reason: firstText(data.reason, agentText('call.hookSaysNo', { hook: hook.name })),
      }
    rewritten = { ...rewritten, ...fieldsOf(data.args) }
  }
  return { allow: true, args: rewritten }
}

export async function runPostToolUseHooks(
  tool: string,
  args: Fields,
  { text, failed }: NormalizedToolResult,
  isCancelled = () => false,
): Promise<void> {
  const input = { tool, args, result: text, failed }
  for (const hook of hooksFor('PostToolUse', tool)) await runHook(hook, input, isCancelled)
}

function hooksFor(event: HookEvent, tool: string): ToolHookConfig[] {
  return getHooks(event).filter(({ matchTools }) => {
    const names = listOf(matchTools)
    return names.length === 0 || names.includes(tool)
  })
}

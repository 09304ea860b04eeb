/** The tool hooks as the page edits them: every list is one text with commas. */
import { fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'
import type { ToolHookConfig } from '@larkspan/core/types/hooks.ts'

export interface HookRow extends Required<Omit<ToolHookConfig, 'args' | 'matchTools' | 'timeoutMs'>> {
  /** Tells the rows apart while they are on screen. */
  key: number
  args: string
  matchTools: string
}

let lastKey = 0

/** Whatever was stored; of nothing it makes an empty row. */
export function hookRowOf(stored?: unknown): HookRow {
  const { name, event, command, args, enabled, failMode, matchTools } = fieldsOf(stored)
  return {
    key: ++lastKey,
    name: firstText(name),
    event: event === 'PostToolUse' ? event : 'PreToolUse',
    command: firstText(command),
    args: joined(args),
    enabled: enabled !== false,
    failMode: failMode === 'block' ? failMode : 'allow',
    matchTools: joined(matchTools),
  }
}

/** A row without a command is left out. */
export function hooksOf(rows: HookRow[]): ToolHookConfig[] {
  return rows
    .filter(({ command }) => command.trim())
    .map(({ name, event, command, args, enabled, failMode, matchTools }) => ({
      name: name.trim() || command.trim(),
      event,
      command: command.trim(),
      args: pieces(args),
      enabled,
      failMode,
      matchTools: pieces(matchTools.replaceAll('，', ',')),
    }))
}

const joined = (stored: unknown) => firstText(stored, listOf(stored).join(', '))

const pieces = (text: string) => text.split(',').flatMap((piece) => piece.trim() || [])

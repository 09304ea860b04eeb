/** Which calls are work, and which only look like it: listing folders again and again is not progress. */
import { type Fields, firstText } from '@larkspan/core/json/jsonFields.ts'
import { isReadOnlyCommand } from '../../commands/isReadOnlyCommand.ts'

const NEUTRAL_TOOL_PREFIXES = [
  ...['read_file', 'list_files', 'search_files', 'find_files', 'code_symbols', 'lsp_', 'read_diagnostics'],
  ...['git_status', 'git_diff', 'web_search', 'web_fetch', 'analyze_image', 'read_pdf', 'list_memories'],
  ...['skill_list', 'list_plugins', 'plugin_market_search', 'mcp_list_servers', 'mcp_test_server'],
  ...['search_sessions', 'schedule_list', 'ask_user', 'set_agent_mode'],
]
/** Reading a skill, unlike `skill_add` and its like. */
const SKILL_TOOL = /^skill(?![a-z_])/

export function isStateChangingTool(name: string): boolean {
  return !SKILL_TOOL.test(name) && !NEUTRAL_TOOL_PREFIXES.some((prefix) => name.startsWith(prefix))
}

/** Whether a success of this call has changed anything. */
export function isActionProgress(name: string, args: Fields): boolean {
  if (name !== 'terminal') return isStateChangingTool(name)
  const command = firstText(args.command).trim()
  return command !== '' && !isReadOnlyCommand(command)
}

export function isFileWritingTool(name: string): boolean {
  return ['write_file', 'edit_file', 'add_file'].includes(name)
}

export function isFileModificationTool(name: string): boolean {
  return isFileWritingTool(name) || ['delete_file', 'delete_folder'].includes(name)
}

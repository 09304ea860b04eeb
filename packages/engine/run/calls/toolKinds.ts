/** Which calls are work, and which only look like it: listing folders again and again is not progress. */
import { FILE_TOOLS, PROJECT_EDIT_TOOLS, toolFacts } from '@larkspan/core/agent/toolFacts.ts'
import { type Fields, firstText } from '@larkspan/core/json/jsonFields.ts'
import { isReadOnlyCommand } from '../../commands/isReadOnlyCommand.ts'

/** Those of plugins and MCP servers count as such. */
export function isStateChangingTool(name: string): boolean {
  return toolFacts(name)?.isProgress ?? true
}

/** Whether a success of this call has changed anything. */
export function isActionProgress(name: string, args: Fields): boolean {
  if (name !== 'terminal') return isStateChangingTool(name)
  const command = firstText(args.command).trim()
  return command !== '' && !isReadOnlyCommand(command)
}

export function isFileWritingTool(name: string): boolean {
  return PROJECT_EDIT_TOOLS.includes(name)
}

export function isFileModificationTool(name: string): boolean {
  return FILE_TOOLS.includes(name)
}

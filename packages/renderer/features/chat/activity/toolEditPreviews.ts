/** What a call that writes a file would change, read from its arguments. */
import { contentArg } from '@larkspan/core/agent/contentArg.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import type { Translate } from '../../../base/i18n/text.ts'
import { type ToolArgs, withoutPluginPrefix } from './toolNames.ts'

export interface ProposedEdit {
  before: string
  after: string
  note?: string
}

export function toolEditPreviews(tool: string, args: ToolArgs, t: Translate): ProposedEdit[] {
  const written = (name: string, note: string) => [{ before: '', after: contentArg(args?.[name]), note }]
  const name = withoutPluginPrefix(tool)
  if (name === 'write_file') return written('content', t('ai.approval.overwrite'))
  if (name === 'add_file') return written('content', t('ai.approval.newFile'))
  if (name !== 'edit_file' || !args) return []

  const { edits, startLine, endLine } = args
  if (Array.isArray(edits) && edits.length > 0) {
    return edits
      .filter(isRecord)
      .map((edit) => ({ before: contentArg(edit.oldText), after: contentArg(edit.newText) }))
  }
  if (startLine === undefined || endLine === undefined) return []
  return written('newText', t('ai.approval.replaceLines', { from: String(startLine), to: String(endLine) }))
}

/** What a call that writes a file would change, read from its arguments. */
import { contentArg } from '@larkspan/core/agent/contentArg.ts'
import type { EditTool } from '@larkspan/core/agent/toolFacts.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import type { Translate } from '../../../base/i18n/text.ts'
import { withoutPluginPrefix } from './toolLooks.ts'
import type { ToolArgs } from './toolNames.ts'

/**
 * Looks up a call's tool, without its plugin prefix, in a table of functions that turn raw
 * arguments into before and after texts. Tools outside the table give an empty list.
 */
export interface ProposedEdit {
  before: string
  after: string
  note?: string
}

type Preview = (args: NonNullable<ToolArgs>, t: Translate) => ProposedEdit[]

/**
 * Keyed by EditTool, so a tool added to that type does not compile until it has a preview here.
 */
const PREVIEWS: Record<EditTool, Preview> = {
  write_file: ({ content }, t) => [written(content, t('ai.approval.overwrite'))],
  add_file: ({ content }, t) => [written(content, t('ai.approval.newFile'))],
  edit_file({ edits, startLine, endLine, newText }, t) {
    // A filled list of edits wins over a line range. An empty one falls through to the range,
    // which needs both ends.
    if (Array.isArray(edits) && edits.length > 0) {
      return edits
        .filter(isRecord)
        .map((edit) => ({ before: contentArg(edit.oldText), after: contentArg(edit.newText) }))
    }
    if (startLine === undefined || endLine === undefined) return []
    const lines = { from: String(startLine), to: String(endLine) }
    return [written(newText, t('ai.approval.replaceLines', lines))]
  },
}
/**
 * A Map finds only its own entries, whereas a plain object would also answer to inherited names
 * such as "constructor".
 */
const previews = new Map(Object.entries(PREVIEWS))

export function toolEditPreviews(tool: string, args: ToolArgs = {}, t: Translate): ProposedEdit[] {
  return previews.get(withoutPluginPrefix(tool))?.(args, t) ?? []
}

const written = (text: unknown, note: string): ProposedEdit => ({ before: '', after: contentArg(text), note })

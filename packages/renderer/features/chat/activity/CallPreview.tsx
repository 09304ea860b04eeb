import { DiffView } from '../../../base/diff/DiffView.tsx'
import { useText } from '../../../base/i18n/text.ts'
import { inTrueOrder } from '../../../base/kit/inTrueOrder.ts'
import { toolEditPreviews } from './toolEditPreviews.ts'
import { type ToolArgs, textArgument } from './toolNames.ts'

const MAX_BRIEF_EDITS = 3

/** What a call would do: its edits as diffs, else its arguments. */
export function CallPreview({
  tool,
  args,
  isBrief = false,
  isNewFile = false,
}: {
  tool: string
  args: ToolArgs
  isBrief?: boolean
  isNewFile?: boolean
}) {
  const t = useText()
  const edits = toolEditPreviews(tool, args, t)
  if (edits.length === 0) {
    const hasArgs = Object.keys(args ?? {}).length > 0
    return hasArgs && <pre className="chat-output">{inTrueOrder(JSON.stringify(args, null, 2))}</pre>
  }
  return edits.slice(0, isBrief ? MAX_BRIEF_EDITS : undefined).map(({ before, after, note }, index) => (
    <DiffView
      // biome-ignore lint/suspicious/noArrayIndexKey: the edits of a call never change
      key={index}
      before={before}
      after={after}
      title={isNewFile ? t('ai.approval.newFile') : note}
      path={textArgument(args, 'file_path') || textArgument(args, 'file_name')}
      compact={isBrief}
      showHeader={!isBrief}
      maxHeight={isBrief ? 180 : 200}
    />
  ))
}

import type { ToolLogEntry } from '@larkspan/core/types/conversation.ts'
import { useState } from 'react'
import { t, useText } from '../../../base/i18n/text.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { showToast } from '../../../base/kit/showToast.ts'
import { getWorkspace } from '../../../base/state/useWorkspace.ts'
import { openPath } from '../../editor/openPath.ts'
import { resolvePath } from '../../editor/paths.ts'
import { copyText } from '../copyText.ts'
import { outputOf, terminalResultOf } from './stepResult.ts'
import { withoutPluginPrefix } from './toolLooks.ts'
import { textArgument } from './toolNames.ts'

const SHOW_COPIED_MS = 1500

export function StepActions({ step }: { step: ToolLogEntry }) {
  const t = useText()
  const [isCopied, setCopied] = useState(false)
  const { args, render } = step
  // The result knows where the file really was; the model may have named it from the project's folder.
  const file = (render && 'path' in render && render.path) || textArgument(args, 'file_path').trim()
  const isCommand = withoutPluginPrefix(step.tool) === 'terminal'
  // Among the arguments a long command is kept in part.
  const command = terminalResultOf(step)?.command ?? textArgument(args, 'command')
  const toCopy = isCommand ? command : outputOf(step)

  async function copy() {
    setCopied(await copyText(toCopy))
    setTimeout(() => setCopied(false), SHOW_COPIED_MS)
  }

  return (
    <div className="step__actions">
      {file && <LinkButton onClick={() => openStepFile(file)}>{t('ai.step.openFile')}</LinkButton>}
      {toCopy.trim() && (
        <LinkButton onClick={copy}>
          {isCopied ? t('ai.step.copyDone') : t(isCommand ? 'ai.step.copyCommand' : 'ai.step.copyResult')}
        </LinkButton>
      )}
    </div>
  )
}

function openStepFile(file: string): void {
  const path = resolvePath(getWorkspace(), file)
  if (path) void openPath(path)
  else showToast(t('ai.step.openFileBadPath'))
}

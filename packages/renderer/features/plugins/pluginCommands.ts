/** Runs a plugin's command and shows what came of it; says which file a command of the plugin panel works on. */
import { errorText } from '@larkspan/core/result.ts'
import { cutText, cutTextFromEnd, cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import type { PluginCommand } from '@larkspan/core/types/plugin.ts'
import { toolchainAPI } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { ensureEditorVisible, uiStore } from '../../base/state/uiStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import { relativePath } from '../editor/paths.ts'
import type { PluginCommandEntry } from './pluginContributionStore.ts'
import { showPluginPanel } from './pluginTabs.ts'

/** A program may print pages. */
const MAX_TOAST_CHARS = 200
const EXIT_CODE = /^OK \(exit \S+\):\n/

export type CommandArgs = Record<string, unknown>

/** Resolves when the core has answered; a failure is a toast. */
export async function runPluginCommand(
  { qualifiedId, command }: PluginCommandEntry,
  args: CommandArgs,
): Promise<void> {
  const streams = command.stream || command.cli?.stream
  if (streams) {
    ensureEditorVisible()
    uiStore.getState().setBottomPanelTab('output')
  }
  try {
    // Not the request does it: a plugin's view sends that by itself, while the user may be typing.
    await editorStore.getState().saveAllDirty()
    const answer = await toolchainAPI.command.invoke(qualifiedId, args)
    const { ok, error, text, output, openView, cancelled } = answer
    if (cancelled) return
    if (!ok) return showFailure(error || text, output)
    if (streams) return
    if (openView) showPluginPanel(openView.pluginId, openView.view.id)
    else if (output === '') showToast(t('command.done'))
    else if (text) showToast(cutWithEllipsis(text.replace(EXIT_CODE, ''), MAX_TOAST_CHARS))
  } catch (error) {
    showFailure(errorText(error))
  }
}

/** The tab's file as seen from the workspace, and the model that a `.scad` file is rendered to. */
export function activeFileArgs(
  tab: { filePath: string; fileName: string } | undefined,
  workspace: string,
): { activeFile?: string; out?: string } {
  if (!tab) return {}
  const activeFile = relativePath(workspace, tab.filePath) || tab.fileName
  return { activeFile, out: activeFile.replace(/\.scad$/i, '.stl') }
}

/** Why a command cannot run on this file, or nothing when it can. */
export function fileRefusal({ filePattern }: PluginCommand, activeFile = ''): string | undefined {
  if (!filePattern || (activeFile && matches(filePattern, activeFile))) return undefined
  const extension = /\\\.([a-z0-9]+)\$$/i.exec(filePattern)?.[1]
  const target = extension ? `.${extension}` : t('command.rightFile')
  return t('command.wrongFile', { ext: extension ?? filePattern, target })
}

function matches(pattern: string, text: string): boolean {
  try {
    return new RegExp(pattern, 'i').test(text)
  } catch {
    // A plugin's broken pattern fits no file; it must not take the panel down.
    return false
  }
}

/** The reason begins with a program's exit code; `output` is all that the program wrote. */
function showFailure(reason = '', output = ''): void {
  const isCut = reason.length > MAX_TOAST_CHARS && output
  // Many programs say last why they failed.
  const msg = isCut
    ? `${cutText(reason, MAX_TOAST_CHARS / 2)} … ${cutTextFromEnd(output, MAX_TOAST_CHARS / 2)}`
    : cutWithEllipsis(reason || t('terminal.unknownError'), MAX_TOAST_CHARS)
  showToast(t('command.failed', { msg }))
}

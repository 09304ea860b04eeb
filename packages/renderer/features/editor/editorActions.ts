/** How menus and the agent reach the code editor, which is loaded later than they are and not always shown. */
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { activeFileOf, editorStore, whyFileNotSaved } from './editorStore.ts'

/** One of Monaco's own. */
export interface EditorAction {
  id: string
  label: string
  /** In English, whatever the language. */
  alias: string
  keys?: string
}

export interface ActiveEditor {
  runAction(id: string): void
  listActions(): EditorAction[]
}

let activeEditor: ActiveEditor | undefined

/** The editor offers itself while it shows a text, and withdraws with nothing. */
export function setActiveEditor(editor: ActiveEditor | undefined): void {
  activeEditor = editor
}

/** A text that is covered, or whose column is folded away, is out of reach: nobody would see what changes in it. */
export const hasActiveEditor = (): boolean =>
  activeEditor !== undefined && !globalThis.document?.querySelector('.code-editor:is([inert], [hidden] *)')

/** What can be done in the text that shows now. */
export const editorActions = (): EditorAction[] => (hasActiveEditor() ? activeEditor!.listActions() : [])

/** Runs one of Monaco's actions or commands, such as "undo" or "actions.find"; false when none could be started. */
export function runEditorAction(id: string): boolean {
  if (!hasActiveEditor()) return false
  try {
    activeEditor!.runAction(id)
    return true
  } catch (error) {
    console.warn('[Editor] action failed:', id, error)
    return false
  }
}

/** Shows the agent's change as one small edit, if the active tab is clean and holds the text before it. */
export function applyAiEditToEditor(before: string, after: string): void {
  const tab = activeFileOf(editorStore.getState())
  if (tab?.content === before && !tab.dirty) editorStore.getState().noteExternalChange(tab.id, after)
}

export async function saveCurrentFileWithToast(): Promise<void> {
  const tab = activeFileOf(editorStore.getState())
  const outcome = await editorStore.getState().saveCurrentFile()
  if (outcome === 'failed') showToast(whyFileNotSaved(t('editor.saveFailed')))
  if (outcome === 'stale') showToast(t('editor.staleNotSaved', { names: tab!.fileName }))
}

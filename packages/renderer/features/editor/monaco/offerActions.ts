/** The save key, and the widget's actions for the menus while it shows a text. */
import { t } from '../../../base/i18n/text.ts'
import { saveCurrentFileWithToast, setActiveEditor } from '../editorActions.ts'
import { type Editor, monaco } from './monaco.ts'

/** What the workbench does itself, and tools for Monaco's own makers. */
const NOT_LISTED =
  /save-file|quickCommand|showContextMenu|toggleHighContrast|inspectTokens|forceRetokenize|debugEditorGpuRenderer/

export function offerActions(editor: Editor): () => void {
  const save = editor.addAction({
    id: 'save-file',
    label: t('editor.save'),
    keybindings: [monaco.KeyMod.CtrlCmd | monaco.KeyCode.KeyS],
    run: saveCurrentFileWithToast,
  })

  function runAction(id: string) {
    // Without the keyboard, cut and paste would act on the menu.
    editor.focus()
    const action = editor.getAction(id)
    if (action) void action.run()
    else editor.trigger('menu', id, null)
  }

  const listActions = () =>
    editor
      .getSupportedActions()
      .filter(({ id }) => !NOT_LISTED.test(id))
      .map(({ id, label, alias }) => ({ id, label, alias, keys: keysOf(editor, id) }))

  const offer = () => setActiveEditor(editor.getModel() ? { runAction, listActions } : undefined)
  editor.onDidChangeModel(offer)
  offer()
  return () => {
    save.dispose()
    setActiveEditor(undefined)
  }
}

/** Monaco tells them only in its own menus, so they are read where those find them. */
function keysOf(editor: Editor, action: string): string | undefined {
  const keybindings: Keybindings | undefined = Reflect.get(editor, '_standaloneKeybindingService')
  return keybindings?.lookupKeybinding(action)?.getLabel() ?? undefined
}

interface Keybindings {
  lookupKeybinding(action: string): { getLabel(): string | null } | undefined
}

/** The save key, and the widget's actions for the menus while it shows a text. */
import { t } from '../../../base/i18n/text.ts'
import { saveCurrentFileWithToast, setActiveEditor } from '../editorActions.ts'
import { type Editor, monaco } from './monaco.ts'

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

  const offer = () => setActiveEditor(editor.getModel() ? { runAction } : undefined)
  editor.onDidChangeModel(offer)
  offer()
  return () => {
    save.dispose()
    setActiveEditor(undefined)
  }
}

/** Shows the active tab's model where the user left it, moves the caret on request, and reports where it is. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { isModalOpen } from '../../../base/kit/modalStack.ts'
import { activeFileOf, activeViewOf, editorStore, onProjectSwitch } from '../editorStore.ts'
import { jumpStore } from '../openPath.ts'
import type { Editor, Model, monaco } from './monaco.ts'
import { modelOf } from './tabModels.ts'

export function showActiveTab(editor: Editor): () => void {
  const views = new WeakMap<Model, monaco.editor.ICodeEditorViewState | null>()
  let isLoaded = false

  function show() {
    const state = editorStore.getState()
    const tab = activeViewOf(state) === 'text' ? activeFileOf(state) : undefined
    const [shown, wanted] = [editor.getModel(), tab ? modelOf(tab) : null]
    if (shown === wanted) return
    const view = editor.saveViewState()
    if (shown) views.set(shown, view)
    // Of a file that was renamed: the user may be typing in it.
    if (wanted && !views.has(wanted) && shown?.getValue() === wanted.getValue()) views.set(wanted, view)
    editor.setModel(wanted)
    editor.updateOptions({ readOnly: tab?.readOnly ?? false })
    editor.restoreViewState((wanted && views.get(wanted)) ?? null)
    reportCursor()
  }

  function reportCursor() {
    const position = editor.getPosition()
    if (position) editorStore.getState().setCursorPosition(position.lineNumber, position.column)
  }

  function jump() {
    const { jump } = jumpStore.getState()
    if (!jump) return
    jumpStore.setState({ jump: undefined })
    if (jump.fileId !== editorStore.getState().activeFileId) return
    if (jump.place) {
      const position = { lineNumber: jump.place.line, column: jump.place.column ?? 1 }
      editor.setPosition(position)
      editor.revealPositionInCenterIfOutsideViewport(position)
    }
    if (isLoaded) takeKeyboard()
  }

  /** The editor may arrive late, and the agent opens projects too: neither may catch what is typed elsewhere. */
  function offerKeyboard() {
    if (!document.activeElement?.closest('.ai-column, .bottom-panel, input, textarea')) takeKeyboard()
  }

  /** Once more after the next drawing: until then the widget may be covered, or a closing dialog may hold the keys. */
  function takeKeyboard() {
    const focus = () => {
      if (!isModalOpen()) editor.focus()
    }
    focus()
    requestAnimationFrame(focus)
  }

  editor.onDidChangeCursorPosition(reportCursor)
  show()
  jump()
  isLoaded = true
  offerKeyboard()
  return joinStops(editorStore.subscribe(show), jumpStore.subscribe(jump), onProjectSwitch(offerKeyboard))
}

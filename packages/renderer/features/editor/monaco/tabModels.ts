/** A text model for each tab that has been shown: typing goes to the store, and the store's texts come back. */
import { editorStore } from '../editorStore.ts'
import { hasMixedLineEnds, keepLineEnds } from '../keepLineEnds.ts'
import type { OpenFile } from '../tabs.ts'
import { applyBufferText } from './applyBufferText.ts'
import { flashEditHighlight } from './flashEditHighlight.ts'
import { type Editor, type Model, monaco } from './monaco.ts'

interface TabModel {
  model: Model
  /** The tab's text as the model last gave or took it. */
  content: string
  hasMixedLineEnds: boolean
}

const tabModels = new Map<string, TabModel>()
/** Set while a text from the store is written into a model, so that it does not come back as typing. */
let isWriting = false

export function keepTabModels(editor: Editor): () => void {
  const follow = (tabs: OpenFile[]) => {
    for (const [id, tabModel] of tabModels) {
      const tab = tabs.find((open) => open.id === id)
      if (!tab) {
        tabModels.delete(id)
        tabModel.model.dispose()
      } else if (tab.content !== tabModel.content) write(editor, tabModel, tab.content)
    }
  }
  const stop = editorStore.subscribe(() => follow(editorStore.getState().openFiles))
  return () => {
    stop()
    follow([])
  }
}

export function modelOf({ id, content, language }: OpenFile): Model {
  const known = tabModels.get(id)
  if (known) return known.model
  const model = monaco.editor.createModel(content, language, monaco.Uri.file(id))
  const tabModel = { model, content, hasMixedLineEnds: hasMixedLineEnds(content) }
  tabModels.set(id, tabModel)
  model.onDidChangeContent(() => {
    if (isWriting) return
    const text = model.getValue(monaco.editor.EndOfLinePreference.TextDefined, true)
    tabModel.content = tabModel.hasMixedLineEnds ? keepLineEnds(tabModel.content, text) : text
    // By the model's own tab, not the active one: a late change must never land in another file.
    editorStore.getState().updateFileContent(id, tabModel.content)
  })
  return model
}

function write(editor: Editor, tabModel: TabModel, content: string): void {
  const isShown = editor.getModel() === tabModel.model
  const view = isShown ? editor.saveViewState() : null
  Object.assign(tabModel, { content, hasMixedLineEnds: hasMixedLineEnds(content) })
  isWriting = true
  try {
    const highlight = applyBufferText(tabModel.model, content)
    if (isShown && highlight) flashEditHighlight(tabModel.model, highlight)
    // A text that is replaced whole takes the caret to its end.
    else if (view) editor.restoreViewState(view)
  } finally {
    isWriting = false
  }
}

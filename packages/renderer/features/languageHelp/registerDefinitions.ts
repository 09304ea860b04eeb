/** Go to definition: into the project's files, and read-only into those of the board's core and the libraries. */
import { type Location, READ_SOURCE } from '@larkspan/core/types/lsp.ts'
import { t } from '../../base/i18n/text.ts'
import { editorStore } from '../editor/editorStore.ts'
import { type Model, monaco } from '../editor/monaco/monaco.ts'
import { jumpTo, openPath } from '../editor/openPath.ts'
import { isInside } from '../editor/paths.ts'
import { toEditorRange } from './convert.ts'
import type { LspClient } from './LspClient.ts'
import { LSP_LANGUAGES, placeIn } from './registerLspProviders.ts'

/** Monaco shows a glimpse of a definition only from a model: for a file without one, it gets a copy under this scheme. */
const GLIMPSE = 'glimpse'
/** So many that no editor shows are kept: the newest may just be about to be shown. */
const MAX_UNSHOWN = 5

export function registerDefinitions(client: LspClient): monaco.IDisposable[] {
  /** The one that was asked for last stands last. */
  const glimpses = new Set<Model>()

  async function modelFor(uri: monaco.Uri): Promise<Model | undefined> {
    const ofTab = monaco.editor.getModel(uri)
    if (ofTab) return ofTab
    const text = await client.request<string>(READ_SOURCE, { uri: uri.toString() })
    if (text === undefined) return undefined
    const glimpseUri = uri.with({ scheme: GLIMPSE })
    const glimpse = monaco.editor.getModel(glimpseUri) ?? monaco.editor.createModel(text, 'cpp', glimpseUri)
    if (glimpse.getValue() !== text) glimpse.setValue(text)
    glimpses.delete(glimpse)
    const unshown = [...glimpses].filter((other) => !other.isAttachedToEditor())
    for (const old of unshown.slice(0, -MAX_UNSHOWN)) {
      glimpses.delete(old)
      old.dispose()
    }
    glimpses.add(glimpse)
    return glimpse
  }

  return [
    monaco.languages.registerDefinitionProvider(LSP_LANGUAGES, {
      async provideDefinition(model, position) {
        const [first] =
          (await client.request<Location[]>('textDocument/definition', placeIn(model, position))) ?? []
        const target = first && (await modelFor(monaco.Uri.parse(first.uri)))
        return target && { uri: target.uri, range: toEditorRange(first.range) }
      },
    }),

    monaco.editor.registerEditorOpener({
      async openCodeEditor(_source, uri, at) {
        const model = monaco.editor.getModel(uri)
        if (!model) return false
        const position = at && ('lineNumber' in at ? at : monaco.Range.getStartPosition(at))
        const place = position && { line: position.lineNumber, column: position.column }
        const path = pathOf(uri)
        if (isInProject(path)) return openPath(path, place)
        editorStore.getState().openFile(path, model.getValue(), { readOnly: true })
        jumpTo(place)
        return true
      },
    }),

    // "Peek definition" opens an editor of its own; what was typed into a copy there would be lost.
    monaco.editor.onDidCreateEditor((peek) =>
      peek.onDidChangeModel(({ newModelUrl }) => {
        const isOwn = newModelUrl && isInProject(pathOf(newModelUrl))
        const readOnlyMessage = { value: t(isOwn ? 'editor.onlyPeek' : 'editor.readOnly') }
        peek.updateOptions({ readOnly: true, readOnlyMessage })
      }),
    ),

    {
      dispose() {
        for (const glimpse of glimpses) glimpse.dispose()
      },
    },
  ]
}

/** Of a glimpse, that of the file itself. */
const pathOf = (uri: monaco.Uri) => uri.with({ scheme: 'file' }).fsPath

const isInProject = (path: string) => isInside(editorStore.getState().project?.path ?? '', path)

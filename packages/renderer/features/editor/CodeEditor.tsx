/** The place of the code editor. It stays mounted under pictures and previews, so every tab keeps its undo history. */
import { errorText } from '@larkspan/core/result.ts'
import { useEffect, useRef, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'

export interface CodeEditorProps {
  hidden: boolean
  /** Answers what makes the editor in a container, and that answers how to take it down again. */
  loadEditor(): Promise<(container: HTMLElement) => () => void>
}

export function CodeEditor({ hidden, loadEditor }: CodeEditorProps) {
  const t = useText()
  const container = useRef<HTMLDivElement>(null)
  const [loading, setLoading] = useState<{ error?: string } | 'done'>({})

  useEffect(() => {
    let isWanted = true
    let dispose: (() => void) | undefined
    loadEditor()
      .then((createEditor) => {
        if (!isWanted) return
        dispose = createEditor(container.current!)
        setLoading('done')
      })
      .catch((error) => setLoading({ error: errorText(error) }))
    return () => {
      isWanted = false
      dispose?.()
    }
  }, [loadEditor])

  return (
    <div className="code-editor" inert={hidden}>
      {/* The context menu lies beside the widget, and gets the theme's colours only through this class. */}
      <div className="code-editor__widget monaco-component" ref={container} />
      {loading !== 'done' && (
        <div className="editor-cover">
          {loading.error ? t('editor.loadFailed', { msg: loading.error }) : t('editor.loading')}
        </div>
      )}
    </div>
  )
}

/** Text that is dragged in lands as it is, where it is dropped. Monaco would write it as a snippet, its signs among it. */
import { type Editor, monaco } from './monaco.ts'

export function takeDroppedText(editor: Editor): () => void {
  const listening = new AbortController()
  function take(event: DragEvent): void {
    const { dataTransfer, clientX, clientY } = event
    const position = editor.getTargetAtClientPoint(clientX, clientY)?.position
    if (!position || !dataTransfer?.types.includes('text/plain')) return
    event.preventDefault()
    editor.setPosition(position)
    if (event.type !== 'drop') return
    editor.focus()
    editor.pushUndoStop()
    const text = dataTransfer.getData('text/plain')
    editor.executeEdits('drop', [
      { range: monaco.Range.fromPositions(position), text, forceMoveMarkers: true },
    ])
    editor.pushUndoStop()
  }
  for (const type of ['dragover', 'drop'] as const)
    editor.getContainerDomNode().addEventListener(type, take, { signal: listening.signal })
  return () => listening.abort()
}

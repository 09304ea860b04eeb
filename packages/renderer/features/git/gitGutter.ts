/** Bars beside the lines that differ from the last commit. Typing only restarts a timer. */
import './gitGutter.css'
import { MAX_DIFF_LINES } from '@larkspan/core/diff/diffLines.ts'
import { computeGutterMarks, type GutterMark } from '@larkspan/core/git/gutterMarks.ts'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { preferences } from '../../base/state/preferences.ts'
import { activeFileOf, editorStore } from '../editor/editorStore.ts'
import { type Editor, monaco } from '../editor/monaco/monaco.ts'
import { gitStore } from './gitStore.ts'

const QUIET_MS = 700
const FOCUS_PAUSE_MS = 5000

export function attachGitGutter(editor: Editor): () => void {
  const bars = editor.createDecorationsCollection()
  let timer: ReturnType<typeof setTimeout> | undefined
  let newest = 0
  let lastFocusAt = -Infinity

  async function update() {
    const mine = ++newest
    const path = activeFileOf(editorStore.getState())?.filePath
    // The editor counts one more line after the last line end.
    const isTooLong = (editor.getModel()?.getLineCount() ?? Infinity) > MAX_DIFF_LINES + 1
    if (!path || isTooLong || !preferences.getState().editorGitGutter) return bars.clear()
    const head = await bridge.git.fileHead(path).catch(ignoreFailure)
    if (mine !== newest) return
    // A file that is new would be marked on every line, which tells nothing.
    const isComparable = head?.ok && head.inRepo && head.exists && !head.binary
    bars.set(isComparable ? computeGutterMarks(head.content, editor.getValue()).marks.map(barOf) : [])
  }

  function updateWhenQuiet() {
    newest++
    clearTimeout(timer)
    timer = setTimeout(update, QUIET_MS)
  }

  /** A commit or a checkout may have been made in a terminal. */
  function updateOnFocus() {
    if (performance.now() - lastFocusAt < FOCUS_PAUSE_MS) return
    lastFocusAt = performance.now()
    void update()
  }

  void update()
  window.addEventListener('focus', updateOnFocus)
  const listeners = [editor.onDidChangeModel(update), editor.onDidChangeModelContent(updateWhenQuiet)]
  const stops = [
    bridge.git.onChanged(update),
    gitStore.subscribe((now, before) => now.repo?.status.oid !== before.repo?.status.oid && update()),
    preferences.subscribe((now, before) => now.editorGitGutter !== before.editorGitGutter && update()),
  ]
  return () => {
    newest++
    clearTimeout(timer)
    window.removeEventListener('focus', updateOnFocus)
    for (const listener of listeners) listener.dispose()
    for (const stop of stops) stop()
  }
}

function barOf({ line, kind }: GutterMark): monaco.editor.IModelDeltaDecoration {
  return {
    range: new monaco.Range(line, 1, line, 1),
    options: {
      glyphMarginClassName: `git-gutter-${kind}`,
      glyphMargin: { position: monaco.editor.GlyphMarginLane.Right },
      stickiness: monaco.editor.TrackedRangeStickiness.NeverGrowsWhenTypingAtEdges,
    },
  }
}

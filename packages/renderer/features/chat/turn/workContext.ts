/** Where the user is working, as the agent and its skills are told. */
import { getWorkspace } from '../../../base/state/useWorkspace.ts'
import { deviceSelectionStore } from '../../device/deviceSelectionStore.ts'
import { activeFileOf, editorStore } from '../../editor/editorStore.ts'
import { relativePath } from '../../editor/paths.ts'

export function workContext() {
  const editor = editorStore.getState()
  const tab = activeFileOf(editor)
  const { fqbn, port } = deviceSelectionStore.getState().getCompileInfo()
  const activeFile = tab && (relativePath(getWorkspace(), tab.filePath) || tab.fileName)
  return { projectPath: editor.project?.path ?? '', fqbn, port, activeFile }
}

/** Fills `{board}` and its like in a skill's prompt; other braces stay. */
export function expandPromptVariables(prompt: string): string {
  const editor = editorStore.getState()
  const { fullFQBN: board, port } = deviceSelectionStore.getState().getCompileInfo()
  const projectName = editor.project?.name ?? ''
  const activeFile = activeFileOf(editor)?.fileName ?? ''
  const values = new Map(
    Object.entries({
      activeFile,
      board,
      port,
      workspace: getWorkspace(),
      projectName,
      sketchName: projectName,
    }),
  )
  return prompt.replace(/\{(\w+)\}/g, (whole, name) => values.get(name) ?? whole)
}

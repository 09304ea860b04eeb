/** Where the user is working, as the agent and its skills are told. */
import { getWorkspace } from '../../../base/state/useWorkspace.ts'
import { deviceSelectionStore } from '../../device/deviceSelectionStore.ts'
import { activeFileOf, editorStore } from '../../editor/editorStore.ts'
import { relativePath } from '../../editor/paths.ts'
import { activeStage } from '../../product/productStore.ts'
import { currentProjectInfo, type SessionProject } from '../aiStore.ts'

export interface WorkContext {
  project: SessionProject | null
  fqbn: string
  port: string
  activeFile?: string
  productStage?: string
  /** What `{board}` and its like stand for in a skill's prompt. */
  variables: Record<string, string>
}

export function workContext(): WorkContext {
  const editor = editorStore.getState()
  const tab = activeFileOf(editor)
  const { fqbn, fullFQBN: board, port } = deviceSelectionStore.getState().getCompileInfo()
  const workspace = getWorkspace()
  const projectName = editor.project?.name ?? ''
  return {
    project: currentProjectInfo(),
    fqbn,
    port,
    activeFile: tab && (relativePath(workspace, tab.filePath) || tab.filePath),
    productStage: activeStage(),
    variables: {
      activeFile: tab?.fileName ?? '',
      board,
      port,
      workspace,
      projectName,
      sketchName: projectName,
    },
  }
}

/** Fills the variables in a skill's prompt; other braces stay. */
export function expandPromptVariables(prompt: string, { variables } = workContext()): string {
  const values = new Map(Object.entries(variables))
  return prompt.replace(/\{(\w+)\}/g, (whole, name) => values.get(name) ?? whole)
}

/** A project's `diagram.json`, which the user, the agent and other programs all write. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { errorCode } from '@larkspan/core/result.ts'
import { bridge } from '../../base/bridge.ts'
import { onTabsWritten } from '../editor/editorStore.ts'
import { isSameFile } from '../editor/paths.ts'

export const diagramPathOf = (projectPath: string): string =>
  `${projectPath.replace(/[/\\]+$/, '')}/diagram.json`

/** Nothing where the file is missing or blank; any other failure rejects. */
export async function readDiagramText(projectPath: string): Promise<string | undefined> {
  try {
    const text = await bridge.project.readFile(diagramPathOf(projectPath))
    return text.trim() ? text : undefined
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return undefined
    throw error
  }
}

/** Tells when somebody other than the circuit editor has written or removed it, until the returned function is called. */
export function onDiagramChanged(projectPath: () => string, listener: () => void): () => void {
  const hear = (paths: string[]) =>
    paths.some((path) => isSameFile(path, diagramPathOf(projectPath()))) && listener()
  return joinStops(
    bridge.project.onFsChanged(({ changed, removed }) => hear([...changed, ...removed])),
    bridge.ai.onFileChanged(({ path }) => hear([path])),
    onTabsWritten(hear),
  )
}

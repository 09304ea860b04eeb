/** What leads from the board to the editor, the file manager, the browser and the agent. Paths are relative to the project. */
import { errorText } from '@larkspan/core/result.ts'
import { bridge } from '../../base/bridge.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { columnStore } from '../chat/columnStore.ts'
import { setComposerText } from '../chat/composer/composerStore.ts'
import { openPath } from '../editor/openPath.ts'
import { resolvePath } from '../editor/paths.ts'
import { productStore } from '../product/productStore.ts'
import { showFiles } from '../product/showBoard.ts'

const pathOf = (file: string) => resolvePath(productStore.getState().folder, file)

export async function openProjectFile(file: string): Promise<void> {
  if (await openPath(pathOf(file))) showFiles()
}

export function revealProjectFile(file: string): void {
  bridge.project.revealInFolder(pathOf(file)).catch((error) => showToast(errorText(error)))
}

/** A file written by hand may hold an address that is refused. */
export async function openSource(url: string): Promise<void> {
  const { error } = await bridge.app.openExternal(url)
  if (error) showToast(error)
}

/** Begins a message; the user finishes and sends it. */
export function composeInAi(text: string): void {
  if (!columnStore.getState().attached) setComposerText(text)
}

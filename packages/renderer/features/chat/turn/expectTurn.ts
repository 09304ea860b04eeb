import { bridge } from '../../../base/bridge.ts'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { editorStore } from '../../editor/editorStore.ts'

const PAUSE_MS = 1000

let toldAt = 0

/** For each change of the composer's text: lets the core process get ready while the user is still writing. */
export function expectTurn(): void {
  if (Date.now() - toldAt < PAUSE_MS) return
  toldAt = Date.now()
  bridge.ai.expectTurn(editorStore.getState().project?.path ?? '').catch(ignoreFailure)
}

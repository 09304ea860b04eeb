/** An Arduino project opens with the board, its options and the port that were chosen for it last. */
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { editorStore } from '../editor/editorStore.ts'
import { toolchainStore } from '../toolchain/toolchainStore.ts'
import { deviceSelectionStore } from './deviceSelectionStore.ts'

/** In other projects the choices last until the next one opens. */
export const isDeviceKept = (): boolean => toolchainStore.getState().info?.pluginId === ARDUINO_PLUGIN_ID

export function rememberDevice(): void {
  const path = editorStore.getState().project?.path
  if (!path || !isDeviceKept()) return
  const { fqbn, port } = deviceSelectionStore.getState().getCompileInfo()
  // A board whose core is still to be installed has only a name, and is remembered when it gets its id.
  bridge.board.attach(path, fqbn.includes(':') ? fqbn : '', port).catch(ignoreFailure)
}

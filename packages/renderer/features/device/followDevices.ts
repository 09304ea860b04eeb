/** Keeps the device selection in step with the open project, the ports that come and go, and the agent's choices. */

import { splitFQBN } from '@larkspan/core/sketch/splitFQBN.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import type { FileChangedEvent } from '@larkspan/core/types/turn.ts'
import { roreruzOZI } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { editorStore, onProjectSwitch } from '../editor/editorStore.ts'
import { isSameFile, resolvePath } from '../editor/paths.ts'
import { devicePanelStore } from './devicePanelStore.ts'
import { deviceSelectionStore } from './deviceSelectionStore.ts'
import { rememberDevice } from './rememberDevice.ts'

/** In which a project keeps its board and port. */
const BOARD_FILE = 'project.yaml'

export function followDevices(): () => void {
  const { select, setOptionValue, setOptionValues, clearDeviceSelection } = deviceSelectionStore.getState()
  const { loadOptions, refreshLists } = devicePanelStore.getState()

  const chosenBoard = () => deviceSelectionStore.getState().selected.board?.value

  /** The id shows until the board's name is known. */
  async function selectById(fqbn: string): Promise<void> {
    select('board', fqbn)
    const details = await roreruzOZI.board.details(fqbn).catch(ignoreFailure)
    if (details && chosenBoard() === fqbn) select('board', fqbn, details.name)
  }

  function takeDefaults(project: ProjectInfo | null): void {
    clearDeviceSelection()
    const { board, written } = splitFQBN(project?.defaultFqbn ?? '')
    if (board) void selectById(board)
    setOptionValues(Object.fromEntries(written))
    if (project?.defaultPort) select('port', project.defaultPort)
    // Until a panel has been shown, there is nobody to ask for more than the project keeps.
    if (devicePanelStore.getState().panel) void loadOptions()
  }

  /** What was undone or restored may hold another choice, or none. */
  async function takeStored({ path, source }: FileChangedEvent): Promise<void> {
    const folder = editorStore.getState().project?.path ?? ''
    if (source !== 'user' || !isSameFile(path, resolvePath(folder, BOARD_FILE))) return
    const stored = await roreruzOZI.project.listFiles(folder).catch(ignoreFailure)
    if (stored && folder === editorStore.getState().project?.path) takeDefaults(stored)
  }

  const stops = [
    onProjectSwitch(takeDefaults),
    roreruzOZI.ai.onFileChanged(takeStored),
    roreruzOZI.board.onListChanged(refreshLists),
    roreruzOZI.ai.onBoardChanged(({ fqbn }) => {
      void selectById(fqbn)
      rememberDevice()
      void loadOptions()
    }),
    roreruzOZI.board.onIdentified(({ name, fqbn }) => {
      if (chosenBoard() !== name) return
      select('board', fqbn, name)
      rememberDevice()
      void loadOptions()
    }),
    roreruzOZI.ai.onPortChanged(({ port }) => {
      select('port', port)
      rememberDevice()
    }),
    roreruzOZI.ai.onBoardOptionChanged(({ name, value }) => {
      setOptionValue(name, value)
      rememberDevice()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

/** Keeps the device selection in step with the open project, the ports that come and go, and the agent's choices. */
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { roreruzOZI } from '../../base/bridge.ts'
import { onProjectSwitch } from '../editor/editorStore.ts'
import { devicePanelStore } from './devicePanelStore.ts'
import { deviceSelectionStore } from './deviceSelectionStore.ts'

export function followDevices(): () => void {
  const { select, setOptionValue, clearDeviceSelection } = deviceSelectionStore.getState()
  const { loadOptions, refreshLists } = devicePanelStore.getState()

  function takeDefaults(project: ProjectInfo | null): void {
    clearDeviceSelection()
    if (project?.defaultFqbn) select('board', project.defaultFqbn)
    if (project?.defaultPort) select('port', project.defaultPort)
    void loadOptions()
  }

  const stops = [
    onProjectSwitch(takeDefaults),
    roreruzOZI.board.onListChanged(refreshLists),
    roreruzOZI.ai.onBoardChanged(({ fqbn }) => {
      select('board', fqbn)
      void loadOptions()
    }),
    roreruzOZI.ai.onPortChanged(({ port }) => select('port', port)),
    roreruzOZI.ai.onBoardOptionChanged(({ name, value }) => setOptionValue(name, value)),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

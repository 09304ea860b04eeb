/** Keeps the simulation in step with its view, its project, each compile and each change of the circuit. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { bridge } from '../../base/bridge.ts'
import { preferences } from '../../base/state/preferences.ts'
import { onDiagramChanged } from '../circuitEditor/diagramFile.ts'
import { coverStore } from '../editor/coverStore.ts'
import { editorStore, onProjectSwitch } from '../editor/editorStore.ts'
import { isInside } from '../editor/paths.ts'
import { SIMULATOR_COVER, simulationStore } from './simulationStore.ts'

export function followSimulation(): () => void {
  const { refresh, translate, pause, dispose } = simulationStore.getState()
  // The serial monitor can run a loaded firmware while the view is closed.
  const isInUse = () =>
    coverStore.getState().coverId === SIMULATOR_COVER ||
    simulationStore.getState().circuit?.firmware !== undefined
  const openFolder = () => editorStore.getState().project?.path ?? ''
  const refreshIfInUse = () => isInUse() && void refresh()

  return joinStops(
    coverStore.subscribe(({ coverId }, before) => {
      if (coverId === before.coverId) return
      if (coverId === SIMULATOR_COVER) void refresh()
      else if (before.coverId === SIMULATOR_COVER) pause()
    }),
    onProjectSwitch(dispose),
    preferences.subscribe(({ language }, before) => {
      if (language !== before.language) void translate()
    }),
    // Loading ends a running simulation, which a build of another project must not do.
    bridge.compile.onComplete(({ projectPath }) => isInside(openFolder(), projectPath) && refreshIfInUse()),
    onDiagramChanged(openFolder, refreshIfInUse),
    dispose,
  )
}

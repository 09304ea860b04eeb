/** The views that have a fixed tab before the files' tabs, in this order. */
import { CircuitBoard } from 'lucide-react'
import type { EditorCover } from '../../features/editor/coverStore.ts'
import { LazySimulationView } from '../../features/simulator/LazySimulationView.tsx'
import { SIMULATOR_COVER } from '../../features/simulator/simulationStore.ts'

export const editorCovers: EditorCover[] = [
  {
    id: SIMULATOR_COVER,
    projectType: 'product',
    icon: <CircuitBoard />,
    title: 'sim.title',
    hint: 'sim.tabHint',
    minWidth: 520,
    view: <LazySimulationView />,
  },
]

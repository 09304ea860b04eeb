/** The monitor shows a board's port or, in a product project, the simulated one. */
import { useMemo } from 'react'
import { editorStore } from '../editor/editorStore.ts'
import { simulationStore } from '../simulator/simulationStore.ts'
import type { Lines } from './heldLines.ts'
import { serialMonitorStore } from './serialMonitorStore.ts'

export const useHasSimulation = (): boolean =>
  editorStore((state) => state.project?.projectType === 'product')

export function useShowsSimulation(): boolean {
  const isChosen = serialMonitorStore((state) => state.source === 'simulation')
  return useHasSimulation() && isChosen
}

/** Each line ends with its line break, but for one that is still coming. */
export function useShownLines(): Lines {
  const showsSimulation = useShowsSimulation()
  const lines = serialMonitorStore((state) => state.outputLines)
  const unfinished = serialMonitorStore((state) => state.unfinishedLine)
  const oldest = serialMonitorStore((state) => state.droppedCount)
  const simulated = simulationStore((state) => (showsSimulation ? state.serial : undefined))
  const received = useMemo(
    () => ({ lines: unfinished ? lines.concat(unfinished) : lines, oldest }),
    [lines, unfinished, oldest],
  )
  return simulated ?? received
}

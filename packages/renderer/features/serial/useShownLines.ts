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
  return useMemo(() => {
    if (!simulated) return { lines: unfinished ? lines.concat(unfinished) : lines, oldest }
    const begun = simulated.lines.at(-1) ? simulated.lines : simulated.lines.slice(0, -1)
    return { lines: begun.map((line) => `${line}\n`), oldest: simulated.dropped }
  }, [lines, unfinished, oldest, simulated])
}

import { aiFixStore } from './aiFix.ts'
import { compileStore } from './compileStore.ts'

/** Whether a build runs, or a repair, which can wait for its model for minutes before it compiles. */
export const isBuildBusy = (): boolean =>
  compileStore.getState().confirmed || aiFixStore.getState().fixing !== null

export function useIsBuildBusy(): boolean {
  const isBuilding = compileStore((state) => state.confirmed)
  const isFixing = aiFixStore((state) => state.fixing !== null)
  return isBuilding || isFixing
}

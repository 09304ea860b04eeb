import { aiFixStore } from './aiFix.ts'
import { compileStore } from './compileStore.ts'

/**
 * Whether a build of the user's runs, or a repair, which can wait for its model for minutes before it compiles. The
 * agent's build hinders nobody: it gives way, and begins again after the user's.
 */
export const isBuildBusy = (): boolean =>
  isOwnBuildRunning(compileStore.getState()) || aiFixStore.getState().fixing !== null

export function useIsBuildBusy(): boolean {
  const isBuilding = compileStore(isOwnBuildRunning)
  const isFixing = aiFixStore((state) => state.fixing !== null)
  return isBuilding || isFixing
}

const isOwnBuildRunning = ({ confirmed, isOwn }: { confirmed: boolean; isOwn: boolean }) => confirmed && isOwn

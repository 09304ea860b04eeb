/** The firmware of the user's latest builds, set aside under each build's id: an upload of that build writes just this. */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { compilerTemp } from '@larkspan/system/compilerTemp.ts'
import { discard } from '../../plugins/replaceWhole.ts'

/** An upload follows its compile at once, but may wait for others. */
const MAX_BUILDS = 3

export interface Firmware {
  /** What it was built for, and from. */
  fqbn: string
  projectPath: string
  folder: string
}

const shelf = new Map<string, Firmware>()

/** A folder that the build makes. What a killed program leaves there, the next start removes. */
export const newFirmwareFolder = (): string => join(compilerTemp(), `firmware-${randomUUID()}`)

export function setAside(buildId: string, firmware: Firmware): void {
  shelf.set(buildId, firmware)
  const [oldest] = shelf.size > MAX_BUILDS ? shelf : []
  if (!oldest) return
  shelf.delete(oldest[0])
  void discard(oldest[1].folder)
}

/** The firmware of a build, for whoever removes it. Nothing when it is for another board or project. */
export async function takeFirmware(
  buildId: string,
  wanted: Omit<Firmware, 'folder'>,
): Promise<string | undefined> {
  const found = shelf.get(buildId)
  shelf.delete(buildId)
  if (!found) return undefined
  if (found.fqbn === wanted.fqbn && found.projectPath === wanted.projectPath) return found.folder
  await discard(found.folder)
  return undefined
}

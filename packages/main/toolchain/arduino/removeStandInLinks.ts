/** An earlier stand-in linked the system's AVR core into the real CLI's data folder, whose owner takes it for installed. */
import { existsSync, lstatSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { listNames } from '@larkspan/system/lookAround.ts'
import { getArduinoDataDir } from '../plugins/arduinoLocation.ts'

/** A core that a real CLI has installed is made of files, and stays. */
export function removeStandInLinks(): void {
  const mark = join(getArduinoDataDir(), '.stand-in-prepared')
  if (!existsSync(mark)) return
  const versions = join(getArduinoDataDir(), 'packages', 'arduino', 'hardware', 'avr')
  for (const core of listNames(versions).map((version) => join(versions, version))) {
    const isLinked =
      listNames(core).includes('platform.txt') && lstatSync(join(core, 'platform.txt')).isSymbolicLink()
    if (isLinked) rmSync(core, { recursive: true })
  }
  rmSync(mark)
}

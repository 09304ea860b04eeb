/** Finds the firmware that the simulator is to run. */
import { join } from 'node:path'
import { isFolder, listFolder, statOf } from '@larkspan/system/lookAround.ts'
import { validateWithin } from '@larkspan/system/pathGuard.ts'
import { say } from '../base/say.ts'
import { readProductFile } from './productFiles.ts'

const MB = 1024 * 1024
const MAX_HEX_MB = 8
/** A sketch's own image comes first: the one with the bootloader is written after it. */
const PREFERRED = [/\.ino\.hex$/i, /\.hex$/i, /\.ihx$/i]

/** The newest Intel HEX in the project's `build` folder. Throws what the user can do about its absence. */
export function loadFirmware(root: string): { file: string; text: string } {
  const folder = validateWithin(root, join(root, 'build'))
  if (!isFolder(folder)) throw new Error(say('sim.err.noBuild'))
  const names = listFolder(folder)
    .filter((entry) => entry.isFile())
    .map(({ name }) => name)
  const newestFirst = names
    .map((name) => ({ name, size: 0, mtimeMs: 0, ...statOf(join(folder, name)) }))
    .sort((a, b) => b.mtimeMs - a.mtimeMs)
  const [found] = PREFERRED.flatMap((ending) => newestFirst.filter(({ name }) => ending.test(name)))
  if (!found) {
    const others = names.filter((name) => /\.(bin|elf|uf2)$/i.test(name)).slice(0, 3)
    throw new Error(
      others.length > 0 ? say('sim.err.onlyBin', { names: others.join(', ') }) : say('sim.err.noHex'),
    )
  }
  if (found.size > MAX_HEX_MB * MB)
    throw new Error(say('sim.err.tooLarge', { mb: Math.round(found.size / MB) }))
  const file = `build/${found.name}`
  const text = readProductFile(root, file)
  if (!text.trimStart().startsWith(':')) throw new Error(say('sim.err.notHex'))
  return { file, text }
}

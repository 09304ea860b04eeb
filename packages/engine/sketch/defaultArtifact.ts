/** The firmware file that a plugin's command flashes when it is given none. */
import { extname, join } from 'node:path'
import { statOf, walkFiles } from '@larkspan/system/lookAround.ts'

const EXTENSIONS_BY_PREFERENCE = ['.elf', '.hex', '.bin']
const MAX_DEPTH = 6

/** The newest image of the most preferred kind in the project's `build` folder. */
export function resolveDefaultArtifact(projectPath: string | undefined): string | undefined {
  if (!projectPath) return undefined
  const enters = (name: string) => !name.startsWith('.') && name !== 'node_modules'
  const images = [...walkFiles(join(projectPath, 'build'), MAX_DEPTH, enters)].flatMap((path) => {
    const rank = EXTENSIONS_BY_PREFERENCE.indexOf(extname(path).toLowerCase())
    const stat = rank >= 0 && statOf(path)
    return stat ? { path, rank, changedAt: stat.mtimeMs } : []
  })
  return images.sort((a, b) => a.rank - b.rank || b.changedAt - a.changedAt)[0]?.path
}

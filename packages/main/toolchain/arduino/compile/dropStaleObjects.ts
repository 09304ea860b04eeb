/**
 * The Arduino CLI compiles a file anew only when its time is newer than the object's. So it links old objects after the
 * clock was set back, and after a library was replaced by hand: what is unpacked keeps its archive's times.
 */
import { rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import { isCppFile } from '@larkspan/core/project/projectParser.ts'
import type { BuilderResult } from '@larkspan/grpc/messages.ts'
import { statOf, walkFiles } from '@larkspan/system/lookAround.ts'
import { paced } from '@larkspan/system/paced.ts'

const MAX_DEPTH = 12
/** The clock of a file server may be a little ahead. */
const CLOCK_SLACK_MS = 60_000

/** Removes what was compiled of the sketch and its libraries if any of it is stale; answers whether to build again. */
export async function dropStaleObjects({ build_path, used_libraries }: BuilderResult): Promise<boolean> {
  const [sketch, libraries] = [join(build_path, 'sketch'), join(build_path, 'libraries')]
  let isStale = await hasStaleObjects(sketch, sketch)
  for (const { install_dir } of used_libraries)
    isStale ||= await hasStaleObjects(join(libraries, basename(install_dir)), install_dir)
  // A library's headers have gone into the objects of the others too.
  if (isStale) for (const folder of [sketch, libraries]) rmSync(folder, { recursive: true, force: true })
  return isStale
}

async function hasStaleObjects(objectFolder: string, sourceFolder: string): Promise<boolean> {
  const objects = await timesBelow(objectFolder, (path) => path.endsWith('.o'))
  const sources = await timesBelow(sourceFolder, isCppFile)
  const latest = Date.now() + CLOCK_SLACK_MS
  return objects.some(
    ({ mtimeMs: madeAt }) =>
      madeAt > latest || sources.some(({ mtimeMs, ctimeMs }) => mtimeMs < madeAt && madeAt < ctimeMs),
  )
}

async function timesBelow(folder: string, isWanted: (path: string) => boolean) {
  const files = walkFiles(folder, MAX_DEPTH, (name) => !name.startsWith('.')).filter(isWanted)
  const stats = await Array.fromAsync(paced(files), statOf)
  return stats.filter((stat) => stat !== undefined)
}

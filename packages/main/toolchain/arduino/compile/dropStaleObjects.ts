/**
 * What the Arduino CLI links though it is stale. It compiles a file anew only when that or a header is newer than the
 * object, and what is unpacked into a library keeps its archive's time; it forgets a renamed file only when the number
 * of files has changed too.
 */
import { rmSync } from 'node:fs'
import { basename, join, relative } from 'node:path'
import { isCppFile } from '@larkspan/core/project/projectParser.ts'
import type { BuilderResult } from '@larkspan/grpc/messages.ts'
import { isFile, statOf, walkFiles } from '@larkspan/system/lookAround.ts'
import { paced } from '@larkspan/system/paced.ts'

const MAX_DEPTH = 12
/** The clock of a file server may be a little ahead. */
const CLOCK_SLACK_MS = 60_000

/** Removes what was compiled of the sketch and its libraries if any of it is stale; answers whether to build again. */
export async function dropStaleObjects(
  sketchDir: string,
  { build_path, used_libraries }: BuilderResult,
  startedAt: number,
): Promise<boolean> {
  const [copies, libraries] = [join(build_path, 'sketch'), join(build_path, 'libraries')]
  const isInSketch = (copy: string) => isFile(join(sketchDir, relative(copies, copy)))
  // Some cores put files of their own there, in each build.
  const isGone = (copy: string) =>
    !/\.(ino|pde)\.cpp$/.test(copy) && !isInSketch(copy) && (statOf(copy)?.mtimeMs ?? startedAt) < startedAt
  // Some hand this one to the compiler, of which the CLI knows nothing.
  const flags = join(copies, 'build_opt.h')
  const flagsAt = (isInSketch(flags) && statOf(flags)?.mtimeMs) || 0

  let isStale = (await filesBelow(copies, isCppFile)).some(isGone)
  isStale ||= await hasStaleObjects(copies, copies, flagsAt)
  for (const { install_dir } of used_libraries)
    isStale ||= await hasStaleObjects(join(libraries, basename(install_dir)), install_dir, flagsAt)
  // A library's headers have gone into the objects of the others too.
  if (isStale) for (const folder of [copies, libraries]) rmSync(folder, { recursive: true, force: true })
  return isStale
}

async function hasStaleObjects(objectFolder: string, sourceFolder: string, flagsAt: number) {
  const objects = await filesBelow(objectFolder, (path) => path.endsWith('.o'))
  const sources = (await filesBelow(sourceFolder, isCppFile)).map(statOf)
  const cameAfter = (madeAt: number) =>
    sources.some((source) => source && source.mtimeMs < madeAt && madeAt < source.ctimeMs)
  // The clock may have been set back since.
  const latest = Date.now() + CLOCK_SLACK_MS
  return objects
    .map((path) => statOf(path)?.mtimeMs ?? latest)
    .some((madeAt) => madeAt < flagsAt || madeAt > latest || cameAfter(madeAt))
}

const filesBelow = (folder: string, isWanted: (path: string) => boolean): Promise<string[]> =>
  Array.fromAsync(paced(walkFiles(folder, MAX_DEPTH, (name) => !name.startsWith('.')).filter(isWanted)))

/** Building a sketch into firmware, in parallel and redoing only what changed. A build that fails throws. */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join, resolve, sep } from 'node:path'
import { textOf } from '@larkspan/system/lookAround.ts'
import { type Board, resolveBoard } from '../catalogue/boards.ts'
import { type Library, librariesIn } from '../catalogue/libraries.ts'
import type { Platform } from '../catalogue/platforms.ts'
import { cacheFolder, filesBelow, filesIn } from '../folders.ts'
import { expandRecipe, type Literals, type Properties } from '../properties.ts'
import { findLibraries, libraryFiles } from './findLibraries.ts'
import { lockFolder } from './lockFolder.ts'
import { finishAll, quoteCommand, Runner, type RunnerOptions } from './Runner.ts'
import { reportSizes } from './reportSizes.ts'
import { readSketch, type Sketch, writeSketchSources } from './sketch.ts'
import { SOURCE_KINDS, Toolchain, type Unit } from './Toolchain.ts'

export interface BuildRequest extends RunnerOptions {
  fqbn: string
  sketchPath: string
  /** A folder of the cache when absent. */
  buildPath?: string
  platforms: Platform[]
  libraries: Library[]
  /** "none" when absent. */
  warnings?: string
  /** Writes the sources and `compile_commands.json`, and compiles nothing. */
  databaseOnly?: boolean
  /**
   * Compiling accounts for the first 80 percent, and 100 follows the size report. The value never
   * falls.
   */
  onProgress?: (percent: number) => void
}

/** What is known of a build before it begins. */
export interface Preparation {
  sketch: Sketch
  board: Board
  corePlatform: Platform
  buildPath: string
  /**
   * Changed while building: the warning flags are set in preparation, the libraries' linker flags
   * just before linking.
   */
  properties: Properties
}

export interface Build extends Preparation {
  literals: Literals
  /** Known once it has been compiled. */
  libraries: Library[]
}

/** What there is to compile. The core and a library are looked at only when they turn out to be needed. */
interface Plan {
  own: Unit[]
  /**
   * The candidates, in linking order. Their folders are all searched for headers, but only those
   * whose headers are really read get compiled.
   */
  libraries: Library[]
  unitsOf(library: Library): Unit[]
  core(): Unit[]
  coreArchive(): string
}

export function prepareBuild({
  fqbn,
  sketchPath,
  buildPath,
  platforms,
  warnings,
}: BuildRequest): Preparation {
  const sketch = readSketch(resolve(sketchPath))
  const { board, corePlatform, properties } = resolveBoard(fqbn, platforms)
  // Stored as a placeholder that is resolved when a recipe is expanded: "all" gives
  // `{compiler.warning_flags.all}`. An empty string counts as "none" too.
  properties.set('compiler.warning_flags', `{compiler.warning_flags.${warnings || 'none'}}`)
  return {
    sketch,
    board,
    corePlatform,
    properties,
    buildPath: resolve(buildPath ?? defaultBuildPath(sketch)),
  }
}

/** What the daemon tells of them: how sources are compiled. */
export const describeProperties = ({ properties, buildPath }: Preparation): string[] =>
  SOURCE_KINDS.map((kind) => {
    const key = `recipe.${kind}.o.pattern`
    return `${key}=${quoteCommand(expandRecipe(key, properties, { 'build.path': buildPath }))}`
  })

export async function buildSketch(
  request: BuildRequest,
  preparation = prepareBuild(request),
): Promise<Build> {
  const { sketch, board, corePlatform, buildPath, properties } = preparation
  // A runner refuses all commands after its first failure, so each build needs its own.
  const runner = new Runner(request)
  const toolchain = new Toolchain(runner, properties, buildPath, sketch.mainFile)
  const build = { ...preparation, literals: toolchain.literals, libraries: [] }
  // A board that uses its own platform's core names the same platform twice; the set keeps its
  // libraries from being listed twice.
  const bundled = [...new Set([board.platform, corePlatform])].flatMap(({ folder }) =>
    librariesIn(join(folder, 'libraries')),
  )

  mkdirSync(buildPath, { recursive: true })
  // Held until the `finally` below, also when the build throws. Builds sharing the folder would
  // otherwise delete or overwrite each other's objects.
  const unlock = await lockFolder(buildPath)
  try {
    emptyForOtherOptions(buildPath, JSON.stringify([request.fqbn, sketch.otherFiles.length]))
    runner.log(`FQBN: ${request.fqbn}`)
    runner.log(`Using board '${board.id}' from platform in folder: ${board.platform.folder}`)
    runner.log('Generating function prototypes...')
    const plan = await planBuild(build, [...request.libraries, ...bundled], toolchain)
    // The preprocessor has already run by now, because the merged source is part of the plan. The
    // libraries in the answer stay empty.
    if (request.databaseOnly) {
      writeDatabase(plan, buildPath)
      return build
    }
    runner.log('Compiling sketch...')
    const { units, archive, used } = await compileAll(plan, toolchain, runner, request.onProgress)
    // Has to come before `link`, which expands the linking recipe from these properties.
    properties.set('compiler.libraries.ldflags', precompiledFlags(used, properties))
    runner.log('Linking everything together...')
    reportSizes(await toolchain.link(units, archive), properties, request.write)
    request.onProgress?.(100)
    return { ...build, libraries: used }
  } finally {
    unlock()
  }
}

/**
 * The board is not part of the name. Building one sketch for two boards in turn uses one folder,
 * which `emptyForOtherOptions` clears at each change.
 */
const defaultBuildPath = ({ folder }: Sketch) =>
  join(cacheFolder, 'sketches', createHash('md5').update(folder).digest('hex').toUpperCase())

/** The number of files is one of the options, their names are none: the Arduino CLI does not see a renamed one. */
function emptyForOtherOptions(buildPath: string, options: string) {
  const file = join(buildPath, 'build.options.json')
  const earlier = textOf(file)
  // Equal options keep all objects. Without a record of an earlier build nothing is deleted
  // either, so other files in a chosen folder survive the first build.
  if (earlier === options) return
  if (earlier) for (const name of readdirSync(buildPath)) rmSync(join(buildPath, name), { recursive: true })
  // Written after the clearing, which removes this file as well.
  writeFileSync(file, options)
}

/** Where other folders of headers are used, the libraries are compiled anew, and the sketch is not. */
function noteIncludes(buildPath: string, includes: string[]) {
  const file = join(buildPath, 'libraries.cache')
  // `Toolchain.compile` does not notice changed flags, so deleting the objects is what makes
  // libraries follow a new list. The order of the folders counts as a change too.
  if (textOf(file) !== JSON.stringify(includes))
    rmSync(join(buildPath, 'libraries'), { recursive: true, force: true })
  writeFileSync(file, JSON.stringify(includes))
}

async function planBuild(
  { sketch, board, buildPath, properties }: Build,
  installed: Library[],
  toolchain: Toolchain,
): Promise<Plan> {
  const core = properties.get('build.core.path') ?? ''
  const variant = properties.get('build.variant.path') ?? ''
  const coreFolders = [core, variant].filter(Boolean)
  const libraries = findLibraries(sketch, installed, board.platform.architecture, coreFolders)
  const includes = [...coreFolders, ...libraries.map(({ sourceFolder }) => sourceFolder)]
  noteIncludes(buildPath, includes)
  const sources = join(buildPath, 'sketch')
  // The units below are found by listing this folder, so the sources must be in it first.
  await writeSketchSources(sketch, sources, (text) => toolchain.preprocess(text, includes))
  // The order here is also the order of linking: the sketch, its `src` folder, then the variant,
  // which sees only the headers of the core.
  return {
    own: [
      ...toolchain.units(filesIn(sources), sources, 'sketch', includes),
      ...toolchain.units(filesBelow(join(sources, 'src')), sources, 'sketch', includes),
      ...toolchain.units(filesBelow(variant), variant, 'variant', coreFolders),
    ],
    libraries,
    // The library's own `utility` folder is searched last and for this library alone. Its objects
    // go below `libraries`, the folder `noteIncludes` deletes.
    unitsOf(library) {
      const objects = join('libraries', basename(library.folder))
      const withUtility = [...includes, join(library.folder, 'utility')]
      return toolchain.units(libraryFiles(library), library.sourceFolder, objects, withUtility)
    },
    core: () => toolchain.units(filesBelow(core), core, 'core', coreFolders),
    coreArchive: () => toolchain.coreArchivePath(coreFolders),
  }
}

/** Compiles the sketch, each library as soon as a header of it has been read, and the core. Answers what to link. */
async function compileAll(
  plan: Plan,
  toolchain: Toolchain,
  runner: Runner,
  onProgress?: (percent: number) => void,
): Promise<{ units: Unit[]; archive: string; used: Library[] }> {
  // Also marks which libraries have been taken. Its order is that of discovery, which varies with
  // the timing of the compilers.
  const used = new Map<Library, Unit[]>()
  const count = { known: 0, done: 0, percent: 0 }

  const compile = async (units: Unit[]): Promise<void> => {
    count.known += units.length
    await finishAll(units.map(compileWithLibraries))
  }
  const compileWithLibraries = async (unit: Unit) => {
    const inputs = await toolchain.compile(unit)
    // With the separator, a file of `/libs/Servo2` does not count as one of `/libs/Servo`.
    const isRead = (library: Library) => inputs.some((file) => file.startsWith(library.sourceFolder + sep))
    const found = plan.libraries.filter((library) => !used.has(library) && isRead(library))
    for (const library of found) {
      runner.log(`Using library ${library.name} at version ${library.version} in folder: ${library.folder}`)
      // Nothing is awaited between the search and this mark, so two units that read the same
      // library cannot both start it.
      used.set(library, plan.unitsOf(library))
    }
    // Started before the percentage is worked out, as it adds the new units to `known` at once.
    // With 2 of 4 units done it is 40; if the third brings 4 more, 80 * 3 / 8 is 30, and the
    // maximum keeps 40.
    const rest = compile(found.flatMap((library) => used.get(library) ?? []))
    count.percent = Math.max(count.percent, (80 * ++count.done) / count.known)
    onProgress?.(count.percent)
    // A unit is finished only when the libraries it brought in are, and those may bring in further
    // ones the same way.
    await rest
  }
  let archive = ''
  const compileCore = async () => {
    archive = plan.coreArchive()
    // The archive's name is a hash of the commands and the state of the core's files, so one that
    // exists fits and no core unit is compiled.
    if (existsSync(archive)) return runner.log(`Using precompiled core: ${archive}`)
    runner.log('Compiling core...')
    const units = plan.core()
    await compile(units)
    await toolchain.archive(units, archive)
  }

  // Both run side by side. If one fails the other is still awaited, so no compiler writes into the
  // folder after it is unlocked.
  await finishAll([compile(plan.own), compileCore()])
  // Follows the plan and not the order of discovery, since the order of linking decides the
  // firmware's bytes.
  const units = [...plan.own, ...plan.libraries.flatMap((library) => used.get(library) ?? [])]
  return { units, archive, used: [...used.keys()] }
}

/** What libraries that bring compiled parts for this chip hand to the linker. */
function precompiledFlags(libraries: Library[], board: Properties): string {
  const flags = libraries.map(({ sourceFolder, properties }) => {
    // For the chip `atmega328p` this is the folder of that name among the library's sources. A
    // library must both declare itself precompiled and have the folder to add flags.
    const compiled = join(sourceFolder, board.get('build.mcu') ?? '')
    return properties.get('precompiled') && existsSync(compiled)
      ? `"-L${compiled}" ${properties.get('ldflags') ?? ''}`
      : ''
  })
  return flags.join(' ')
}

function writeDatabase(plan: Plan, buildPath: string) {
  // Nothing has been compiled that could tell which libraries are read, so all candidates are
  // listed. `unitsOf` can be passed on bare because it does not use `this`.
  const units = [...plan.own, ...plan.libraries.flatMap(plan.unitsOf), ...plan.core()]
  const entries = units.map(({ source, command }) => ({
    directory: process.cwd(),
    arguments: command,
    file: source,
  }))
  writeFileSync(join(buildPath, 'compile_commands.json'), JSON.stringify(entries, null, 1))
}

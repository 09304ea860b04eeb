/** A platform's recipes, run for one build: compiling, preprocessing, archiving the core, linking. */
import { createHash } from 'node:crypto'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { dirname, extname, join, relative } from 'node:path'
import { cacheFolder, filesBelow } from '../folders.ts'
import { expandRecipe, type Literals, type Properties } from '../properties.ts'
import { makeUnlessFresh, readDependencies, stateOf, writeIfChanged } from './makeUnlessFresh.ts'
import type { Runner } from './Runner.ts'

export const SOURCE_KINDS = ['S', 'c', 'cpp']

/** One source file and how it becomes an object. */
export interface Unit {
  source: string
  object: string
  command: string[]
}

export class Toolchain {
  readonly literals: Literals
  readonly #runner: Runner
  readonly #properties: Properties
  readonly #buildPath: string
  readonly #output: string

  constructor(runner: Runner, properties: Properties, buildPath: string, projectName: string) {
    this.#runner = runner
    this.#properties = properties
    this.#buildPath = buildPath
    this.#output = join(buildPath, projectName)
    this.literals = { 'build.path': buildPath, 'build.project_name': projectName, archive_file: 'core.a' }
  }

  /**
   * The units of the sources among `files`: folder by folder, and in each kind by kind. That is the order of
   * Arduino's own builds, and the firmware's bytes depend on it.
   */
  units(files: string[], root: string, objectFolder: string, includes: string[]): Unit[] {
    const sources = [...Map.groupBy(files, (file) => dirname(file)).values()].flatMap((ofFolder) =>
      SOURCE_KINDS.flatMap((kind) => ofFolder.filter((file) => kindOf(file) === kind)),
    )
    return sources.map((source) => {
      const object = join(this.#buildPath, objectFolder, `${relative(root, source)}.o`)
      const literals = { ...includeFlags(includes), source_file: source, object_file: object }
      return { source, object, command: this.#recipe(`${kindOf(source)}.o.pattern`, literals) }
    })
  }

  /** Brings a unit's object up to date and answers the files that went into it. Other flags do not make it stale. */
  async compile({ object, command }: Unit): Promise<string[]> {
    let isReused = true
    const inputs = await makeUnlessFresh(object, [], async () => {
      isReused = false
      await this.#runner.run(command)
      return readDependencies(object)
    })
    if (isReused) this.#runner.log(`Using previously compiled file: ${object}`)
    return inputs
  }

  /** What the preprocessor makes of a text in the folder `sketch`; nothing when it fails. */
  async preprocess(text: string, includes: string[]): Promise<string | undefined> {
    const source = join(this.#buildPath, 'sketch', 'tabs.in')
    const output = join(this.#buildPath, 'sketch', 'tabs.ii')
    const literals = { ...includeFlags(includes), source_file: source, preprocessed_file_path: output }
    const command = this.#recipe('preproc.macros', literals)
    writeIfChanged(source, Buffer.from(text, 'latin1'))
    await makeUnlessFresh(output, command, async () => {
      const run = await this.#runner.attempt(command)
      if (run.ok && run.code === 0) return readDependencies(output)
      rmSync(output, { force: true })
      return []
    })
    return existsSync(output) ? readFileSync(output, 'latin1') : undefined
  }

  /** Where the core's archive for this board is kept; all sketches share it. */
  coreArchivePath(coreFolders: string[]): string {
    const placeholders = { ...includeFlags(coreFolders), source_file: '', object_file: '' }
    const commands = SOURCE_KINDS.map((kind) => this.#recipe(`${kind}.o.pattern`, placeholders))
    const files = coreFolders.flatMap(filesBelow).map((file) => [file, stateOf(file)])
    const key = createHash('md5').update(JSON.stringify([commands, files, stateOf(commands[0]![0]!)]))
    return join(cacheFolder, 'cores', `${key.digest('hex')}.a`)
  }

  async archive(units: Unit[], archive: string): Promise<void> {
    const fresh = join(this.#buildPath, 'core.a')
    rmSync(fresh, { force: true })
    await this.#runner.run(this.#recipe('ar.pattern', { object_file: units.map(({ object }) => object) }))
    // Another build may be reading the cache just now: it must see the whole file or none.
    mkdirSync(dirname(archive), { recursive: true })
    copyFileSync(fresh, `${archive}.${process.pid}`)
    renameSync(`${archive}.${process.pid}`, archive)
  }

  /** Brings the firmware files up to date and answers the size program's report on them. */
  async link(units: Unit[], archive: string): Promise<string> {
    const objects = units.map(({ object }) => object)
    // The recipe looks for the archive relative to the build folder.
    const archive_file = relative(realpathSync(this.#buildPath), archive)
    const commands = ['c.combine', 'objcopy.eep', 'objcopy.hex', 'size'].map((name) =>
      this.#recipe(`${name}.pattern`, { object_files: objects, archive_file }),
    )
    const sizeReport = `${this.#output}.size`
    if (!['hex', 'elf', 'eep'].every((ending) => existsSync(`${this.#output}.${ending}`)))
      rmSync(sizeReport, { force: true })
    await makeUnlessFresh(sizeReport, [...commands.flat(), ...objects.map(stateOf)], async () => {
      writeFileSync(sizeReport, await this.#runner.run(...commands))
      return objects
    })
    return readFileSync(sizeReport, 'utf8')
  }

  #recipe(name: string, literals: Literals): string[] {
    return expandRecipe(`recipe.${name}`, this.#properties, { ...this.literals, ...literals })
  }
}

const kindOf = (file: string) => extname(file).slice(1)
const includeFlags = (folders: string[]) => ({ includes: folders.map((folder) => `-I${folder}`) })

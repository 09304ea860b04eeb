/** Keeps the symbols of one project at a time up to date: a walk over all its sources, and a watch on its folders. */
import { lstatSync, readFileSync } from 'node:fs'
import { basename, extname, join, relative, sep } from 'node:path'
import { setImmediate as giveWay } from 'node:timers/promises'
import { errorText } from '@larkspan/core/result.ts'
import { decodeIfText } from '@larkspan/system/decodeText.ts'
import { isFile, walkFiles } from '@larkspan/system/lookAround.ts'
import { FolderWatch } from '../../../workspace/project/FolderWatch.ts'
import { definitionFinder } from './definitionFinder.ts'
import { grammarFor } from './grammars.ts'
import type { SymbolIndex } from './SymbolIndex.ts'

const MAX_SOURCE_BYTES = 1024 * 1024
/** Searches are answered between the slices. */
const SLICE_MS = 10
const SKIPPED_NAMES = new Set('node_modules .git dist build .venv venv __pycache__ .claude'.split(' '))

interface Followed {
  root: string
  watch: FolderWatch
  /** Files to look at, changed and deleted ones alike. */
  changed: Set<string>
  /** Every source has been looked at, now or in an earlier run. */
  isWalked: boolean
  /** Settles when all that was asked for so far is done. */
  work: Promise<void>
}

export class ProjectIndexer {
  readonly #index: SymbolIndex
  /** Time and size of each file as it was indexed, by root: coming back to a project reads only what changed. */
  readonly #stamps = new Map<string, string>()
  #followed: Followed | undefined

  constructor(index: SymbolIndex) {
    this.#index = index
  }

  /** Resolves when the project's walk has ended, or has given way to another project's. */
  follow(root: string): Promise<void> {
    if (this.#followed?.root === root) return this.#followed.work
    this.#followed?.watch.close()
    const watch = new FolderWatch(root, {
      isIgnored: (name, isFolder) => (isFolder ? SKIPPED_NAMES.has(name) : !grammarFor(extname(name))),
      onEvent: (_event, path) => this.#onChange(project, path),
    })
    const isWalked = this.#index.hasProject(root)
    const project: Followed = { root, watch, changed: new Set(), isWalked, work: Promise.resolve() }
    this.#followed = project
    return this.#enqueue(project, this.#everyFile(project))
  }

  hasWalked(root: string): boolean {
    return this.#followed?.root === root ? this.#followed.isWalked : this.#index.hasProject(root)
  }

  #onChange(project: Followed, path: string): void {
    if (project.changed.size === 0) void this.#enqueue(project, drain(project.changed))
    project.changed.add(path)
  }

  /** What is there, then what the index remembers and is there no more. */
  *#everyFile(project: Followed): Generator<string> {
    const { root } = project
    yield* walkFiles(root, Number.POSITIVE_INFINITY, (name) => !SKIPPED_NAMES.has(name))
    for (const file of this.#index.filesOf(root)) if (!isFile(join(root, file))) yield join(root, file)
    project.isWalked = true
    console.log(`[code-index] 全量索引完成: ${root}`)
  }

  #enqueue(project: Followed, paths: Iterable<string>): Promise<void> {
    const run = async () => {
      let sliceStart = performance.now()
      for (const path of paths) {
        if (this.#followed !== project) return
        await this.#indexFile(project.root, path).catch((error) => warn(basename(path), error))
        if (performance.now() - sliceStart < SLICE_MS) continue
        await giveWay()
        sliceStart = performance.now()
      }
    }
    project.work = project.work.then(run).catch((error) => warn(project.root, error))
    return project.work
  }

  /** A file that has become too big or binary keeps the symbols that it had. */
  async #indexFile(root: string, path: string): Promise<void> {
    const grammar = grammarFor(extname(path))
    if (!grammar) return
    const findDefinitions = await definitionFinder(grammar)
    const filePath = relative(root, path).replaceAll(sep, '/')
    const key = `${root}\0${filePath}`
    // A link may lead out of the project, or to a device that never ends.
    const stat = lstatSync(path, { throwIfNoEntry: false })
    const stamp = stat?.isFile() ? `${stat.mtimeMs}/${stat.size}` : 'gone'
    if (this.#stamps.get(key) === stamp || (stat?.size ?? 0) > MAX_SOURCE_BYTES) return
    const source = stat?.isFile() ? decodeIfText(readFileSync(path))?.text : ''
    if (source !== undefined) this.#index.replaceFile(root, filePath, findDefinitions(source))
    this.#stamps.set(key, stamp)
  }
}

function* drain(paths: Set<string>): Generator<string> {
  for (const path of paths) {
    paths.delete(path)
    yield path
  }
}

const warn = (what: string, error: unknown) =>
  console.warn(`[code-index] 索引失败 ${what}:`, errorText(error))

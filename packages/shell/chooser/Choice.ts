/** One question to the user about a file or folder, with everything that the chooser's page may do meanwhile. */
import { existsSync } from 'node:fs'
import { mkdir, realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute, join, resolve } from 'node:path'
import { type Language, textLookup } from '@larkspan/core/i18n/lookup.ts'
import { chooserTexts } from '@larkspan/core/i18n/texts/chooserTexts.ts'
import { list, record, text } from '@larkspan/core/json/checks.ts'
import { errorText } from '@larkspan/core/result.ts'
import { findReservedName } from '@larkspan/system/findReservedName.ts'
import { isOnNetwork } from '@larkspan/system/networkPaths.ts'
import { areSpeltAlike } from '@larkspan/system/pathGuard.ts'
import { userFolder } from '@larkspan/system/userFolder.ts'
import { withBudget } from '@larkspan/system/withBudget.ts'
import type { FileFilter } from '../types.ts'
import { examine, type Listing, listFolder, listRoots, nearestFolder } from './listFolder.ts'

export interface Question {
  kind: 'folder' | 'file' | 'files' | 'save'
  title?: string
  note?: string
  defaultPath?: string
  filters?: FileFilter[]
  /** Folders can be made. With "save", what is saved is one itself, and never goes into one that is there. */
  newFolder?: boolean
}

type TextKey = keyof typeof chooserTexts
/** What the page is to do next: show a folder, show a problem, or ask before replacing a file. Empty when it is over. */
type Step = { listing?: Listing; problem?: string; replaces?: string }

const lookUp = textLookup(chooserTexts)

/** A folder on the network may be out of reach. */
const LOOK_MS = 1_000

const PROBLEMS: Record<string, TextKey> = {
  ENOENT: 'chooser.notFound',
  ENOTDIR: 'chooser.notFolder',
  EEXIST: 'chooser.exists',
  EACCES: 'chooser.denied',
  EPERM: 'chooser.denied',
}

export class Choice {
  readonly #question: Question
  readonly #language: Language
  readonly #outcome = Promise.withResolvers<string[]>()
  /** What the user chose; empty when they cancelled. */
  readonly paths = this.#outcome.promise

  constructor(question: Question, language: Language) {
    this.#question = question
    this.#language = language
  }

  cancel(): void {
    this.#outcome.resolve([])
  }

  /** Carries out a request of the chooser's page. `names` are what the user picked or typed while in `folder`. */
  async act(action: string, input: unknown): Promise<Step> {
    if (action === 'start') return this.#start()
    if (action === 'cancel') return this.#finish([])
    const { folder, names, mayReplace } = record(input)
    const typed = list(text)(names).map((name) => withoutQuotes(name).replace(/^~(?=$|[\\/])/, homedir))
    const paths = typed.map((name) => resolve(text(folder), name))
    const [path = text(folder)] = paths
    const isNew = action === 'makeFolder' || (action === 'choose' && this.#question.kind === 'save')
    const reserved = isNew && findReservedName(path)
    if (reserved) return { problem: this.#text('chooser.reserved', reserved) }
    try {
      const isTaken =
        isNew && this.#question.newFolder && !isAbsolute(typed[0] ?? '') && (await examine(path))
      if (isTaken) return { problem: this.#text('chooser.taken', basename(path)) }
      if (action === 'choose') return await this.#choose(path, paths, mayReplace === true)
      if (action === 'makeFolder') await mkdir(path)
      return { listing: await listFolder(path) }
    } catch (error) {
      const known = PROBLEMS[(error as NodeJS.ErrnoException).code ?? '']
      return { problem: known ? this.#text(known, path) : errorText(error) }
    }
  }

  async #start() {
    const {
      kind,
      title,
      note = '',
      defaultPath = '',
      filters = [],
      newFolder = kind === 'folder',
    } = this.#question
    const home = homedir()
    const wanted = isAbsolute(defaultPath) ? resolve(defaultPath) : join(home, defaultPath)
    const isNaming = kind === 'save' && defaultPath !== ''
    const nearest = nearestFolder(isNaming ? dirname(wanted) : wanted)
    const start = isOnNetwork(wanted) ? ((await withBudget(nearest, LOOK_MS)) ?? home) : await nearest
    const places = [
      { name: this.#text('chooser.home'), path: home, icon: 'home' },
      { name: this.#text('chooser.desktop'), path: userFolder('Desktop'), icon: 'folder' },
      { name: this.#text('chooser.documents'), path: userFolder('Documents'), icon: 'folder' },
      { name: this.#text('chooser.downloads'), path: userFolder('Downloads'), icon: 'folder' },
      ...listRoots().map((path) => ({
        name: path === '/' ? this.#text('chooser.computer') : path,
        path,
        icon: 'drive',
      })),
    ]
    return {
      kind,
      filters,
      newFolder,
      title: title ?? this.#text('chooser.saveTitle'),
      note,
      name: isNaming ? basename(wanted) : '',
      language: this.#language,
      texts: Object.fromEntries(
        (Object.keys(chooserTexts) as TextKey[]).map((key) => [key, this.#text(key)]),
      ),
      places: places.filter(({ path }) => isOnNetwork(path) || existsSync(path)),
      listing: await listFolder(start).catch(() => listFolder(listRoots()[0]!)),
    }
  }

  async #choose(path: string, all: string[], mayReplace: boolean): Promise<Step> {
    const { kind } = this.#question
    const found = await examine(path)
    if (found?.isDirectory())
      return kind === 'folder'
        ? this.#finish([await speltAsOnDisk(path)])
        : { listing: await listFolder(path) }
    if (kind === 'save') {
      if (found && !mayReplace) return { replaces: this.#text('chooser.replaceQuestion', basename(path)) }
      if ((await examine(dirname(path)))?.isDirectory()) return this.#finish([path])
      return { problem: this.#text('chooser.notFound', dirname(path)) }
    }
    if (!found) return { problem: this.#text('chooser.notFound', path) }
    if (kind === 'folder') return { problem: this.#text('chooser.notFolder', path) }
    return this.#finish(await Promise.all((kind === 'files' ? all : [path]).map(speltAsOnDisk)))
  }

  #finish(paths: string[]): Step {
    this.#outcome.resolve(paths)
    return {}
  }

  #text(key: TextKey, path = ''): string {
    return lookUp(key, this.#language, { path })
  }
}

/** Windows copies a path in quotes. */
function withoutQuotes(name: string): string {
  const path = /^"(.*)"$/.exec(name)?.[1]
  return path && isAbsolute(path) ? path : name
}

/** A path that was typed in another spelling would make a second project of one folder. A link stays one. */
async function speltAsOnDisk(path: string): Promise<string> {
  const real = await realpath(path).catch(() => path)
  return areSpeltAlike(real, path) ? real : path
}

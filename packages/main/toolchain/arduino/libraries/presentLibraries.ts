/** The user's libraries as they lie on the disk: the daemon knows only what its last `Init` has found. */
import { join } from 'node:path'
import { fieldsOf, firstText, listIn } from '@larkspan/core/json/jsonFields.ts'
import { listNames, textOf } from '@larkspan/system/lookAround.ts'
import { getWorkspacePath } from '../../../base/settings/store.ts'
import { withVersion } from '../cli/operands.ts'
import { runCLIJson } from '../cli/runCli.ts'

export interface LibraryChoice {
  name: string
  /** The latest when absent. */
  version?: string
}

export interface PresentLibrary {
  name: string
  /** Empty for one without `library.properties`. */
  version: string
  folder: string
}

export function presentLibraries(): PresentLibrary[] {
  const parent = join(getWorkspacePath(), 'libraries')
  return listNames(parent).map((entry) => {
    const folder = join(parent, entry)
    const properties = textOf(join(folder, 'library.properties')) ?? ''
    const field = (key: string) => new RegExp(`^${key}=(.*)`, 'm').exec(properties)?.[1]?.trim() ?? ''
    return { name: field('name') || entry, version: field('version'), folder }
  })
}

/** An installation replaces other versions of the library, and of all that it needs. */
export async function librariesReplacedBy({ name, version }: LibraryChoice): Promise<PresentLibrary[]> {
  const present = presentLibraries()
  if (present.length === 0) return []
  const plan = listIn(await runCLIJson(['lib', 'deps', withVersion(name, version)]), 'dependencies')
  const planned = new Map([[name, version ?? '']])
  for (const library of plan.map(fieldsOf))
    planned.set(firstText(library.name), firstText(library.version_required))
  // What remains there of a library that could not be deleted has no name but its folder's.
  if (process.platform === 'win32')
    for (const [name, version] of planned) planned.set(name.replace(/[^\w.-]/g, '_'), version)
  return present.filter(
    ({ name, version }) => planned.has(name) && !(version && planned.get(name) === version),
  )
}

/** The boards of a platform, and everything that a board id stands for. */
import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import { type Properties, subtree } from '../properties.ts'
import { installedTools, type Platform } from './platforms.ts'

export interface Board {
  id: string
  fqbn: string
  name: string
  platform: Platform
  properties: Properties
}

export interface ResolvedBoard {
  board: Board
  /** The value of every menu: the chosen one, else its first. */
  options: Map<string, string>
  /** The platform that has the core; another than the board's own when the board borrows it. */
  corePlatform: Platform
  properties: Properties
}

export function boardsOf(platform: Platform): Board[] {
  const ids = [...platform.boardProperties.keys()].flatMap((key) => /^([^.]+)\.name$/.exec(key)?.[1] ?? [])
  return ids.map((id) => readBoard(platform, id))
}

/** A board's menus, each with its values and their labels. */
export function menusOf({ platform, properties }: Board) {
  return [...subtree(platform.boardProperties, 'menu')]
    .map(([id, label]) => {
      const values = [...subtree(properties, `menu.${id}`)].filter(([key]) => !key.includes('.'))
      return { id, label, values: new Map(values) }
    })
    .filter(({ values }) => values.size > 0)
}

/** Reads `vendor:architecture:board[:option=value,…]`. Throws for any part that is unknown, also by its case. */
export function resolveBoard(fqbn: string, platforms: Platform[]): ResolvedBoard {
  if (!fqbn) throw new Error('Missing FQBN (Fully Qualified Board Name)')
  const [vendor, architecture, id, chosen, surplus] = fqbn.split(':')
  if (!id || surplus !== undefined) throw new Error(`Invalid FQBN: not an FQBN: ${fqbn}`)
  const platformOf = (owner = vendor) => {
    const platform = platforms.find((other) => other.id === `${owner}:${architecture}`)
    if (!platform) throw new Error(`Platform '${owner}:${architecture}' not found: platform not installed`)
    return platform
  }
  const platform = platformOf()
  if (!platform.boardProperties.has(`${id}.name`))
    throw new Error(`Invalid FQBN: board ${platform.id}:${id} not found`)

  const board = readBoard(platform, id)
  const options = chooseOptions(board, chosen)
  const own = new Map([
    ...[...board.properties].filter(([key]) => !key.startsWith('menu.')),
    ...[...options].flatMap(([menu, value]) => [...subtree(board.properties, `menu.${menu}.${value}`)]),
  ])
  // A core or variant is named plainly, or as `vendor:name` when it is another platform's.
  const locate = (key: string, kind: string) => {
    const [name, owner] = (own.get(key) ?? '').split(':').reverse()
    const holder = platformOf(owner)
    return { holder, path: name ? realpathSync(join(holder.folder, kind, name)) : '' }
  }
  const core = locate('build.core', 'cores')
  const properties: Properties = new Map([
    ...installedTools(core.holder.vendor),
    ...core.holder.properties,
    ...platform.properties,
    ...own,
    ['build.arch', platform.architecture.toUpperCase()],
    ['build.core.path', core.path],
    ['build.variant.path', locate('build.variant', 'variants').path],
    ['runtime.platform.path', platform.folder],
    ['runtime.ide.version', '10607'],
  ])
  return { board, options, corePlatform: core.holder, properties }
}

function readBoard(platform: Platform, id: string): Board {
  const properties = subtree(platform.boardProperties, id)
  return { id, fqbn: `${platform.id}:${id}`, name: properties.get('name') ?? id, platform, properties }
}

function chooseOptions(board: Board, chosen: string | undefined): Map<string, string> {
  const menus = menusOf(board)
  const options = new Map(menus.map(({ id, values }) => [id, [...values.keys()][0]!]))
  for (const pair of chosen?.split(',') ?? []) {
    const [name, value = ''] = pair.split('=')
    const menu = menus.find(({ id }) => id === name)
    const refusal = `Invalid FQBN: getting build properties for board ${board.fqbn}: invalid`
    if (!menu) throw new Error(`${refusal} option '${name}'`)
    if (!menu.values.has(value)) throw new Error(`${refusal} value '${value}' for option '${name}'`)
    options.set(menu.id, value)
  }
  return options
}

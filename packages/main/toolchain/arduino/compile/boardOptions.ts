/** The board options chosen in each project, such as a Nano's processor. Each belongs to the board it was set for. */
import { splitFQBN } from '@larkspan/core/sketch/splitFQBN.ts'
import { readBoardDefaults, writeBoardDefaults } from '../../../workspace/project/boardDefaults.ts'

interface StoredOption {
  /** `vendor:arch:board`, or empty for an option that was set while no board was known. */
  board: string
  name: string
  value: string
}

const optionsByProject = new Map<string, StoredOption[]>()
const shownBoards = new Map<string, string>()

/** Notes whose options the project is being offered: the next ones that it stores are that board's. */
export function noteDetailsLoaded(projectKey: string, fqbn: string): void {
  shownBoards.set(projectKey, splitFQBN(fqbn).board)
}

/** The board that the project's next option is for: the one whose options it is being offered, else `currentBoard`. */
export const boardToSet = (projectKey: string, currentBoard: string): string =>
  shownBoards.get(projectKey) ?? splitFQBN(currentBoard).board

/** Stores an option for `boardToSet`; answers how many that board has. */
export function storeBoardOption(projectKey: string, name: string, value: string, currentBoard = ''): number {
  const board = boardToSet(projectKey, currentBoard)
  const options = optionsByProject.get(projectKey) ?? []
  const earlier = options.find((option) => option.board === board && option.name === name)
  if (earlier) earlier.value = value
  else optionsByProject.set(projectKey, [...options, { board, name, value }])
  return boardOptionsFor(board, projectKey).size
}

/**
 * The options that hold for a board in a project: those that its `project.yaml` keeps, those chosen since, and above
 * all those written in the board id.
 */
export function boardOptionsFor(fqbn: string, projectKey: string): Map<string, string> {
  const { board, written } = splitFQBN(fqbn)
  const kept = splitFQBN((projectKey && readBoardDefaults(projectKey).defaultFqbn) || '')
  const stored = optionsByProject.get(projectKey) ?? []
  const setFor = (id: string) =>
    stored.filter((option) => option.board === id).map(({ name, value }) => [name, value] as const)
  return new Map([...(kept.board === board ? kept.written : []), ...setFor(''), ...setFor(board), ...written])
}

/** The board id with the project's options as its fourth part. */
export function effectiveFQBN(fqbn: string, projectKey: string): string {
  const options = boardOptionsFor(fqbn, projectKey)
  return fqbn && options.size > 0 ? withOptions(splitFQBN(fqbn).board, options) : fqbn
}

/** Forgets an option of the project for good, when it holds just the value that is written in the board id. */
export function dropBoardOption(projectKey: string, fqbn: string, name: string): boolean {
  const { board, written } = splitFQBN(fqbn)
  const held = boardOptionsFor(board, projectKey)
  if (!held.has(name) || held.get(name) !== new Map(written).get(name)) return false
  const stored = optionsByProject.get(projectKey) ?? []
  const isDropped = (option: StoredOption) => option.name === name && ['', board].includes(option.board)
  optionsByProject.set(
    projectKey,
    stored.filter((option) => !isDropped(option)),
  )
  if (projectKey && splitFQBN(readBoardDefaults(projectKey).defaultFqbn ?? '').board === board)
    writeBoardDefaults(projectKey, withoutOption(withOptions(board, held), name))
  return true
}

export function withoutOption(fqbn: string, name: string): string {
  const { board, written } = splitFQBN(fqbn)
  return withOptions(board, new Map(written.filter(([other]) => other !== name)))
}

function withOptions(board: string, options: Map<string, string>): string {
  const list = Array.from(options, ([name, value]) => `${name}=${value}`).join(',')
  return list ? `${board}:${list}` : board
}

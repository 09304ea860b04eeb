/** The board options chosen in each project, such as a Nano's processor. Each belongs to the board it was set for. */
import { splitFQBN } from '@larkspan/core/sketch/splitFQBN.ts'
import { readBoardDefaults } from '../../../workspace/project/boardDefaults.ts'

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

/** Stores an option for the board whose details the project loaded last, else for `currentBoard`; answers how many it has. */
export function storeBoardOption(projectKey: string, name: string, value: string, currentBoard = ''): number {
  const board = shownBoards.get(projectKey) ?? splitFQBN(currentBoard).board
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
  const options = [...boardOptionsFor(fqbn, projectKey)].map(([name, value]) => `${name}=${value}`)
  return fqbn && options.length > 0 ? `${splitFQBN(fqbn).board}:${options.join(',')}` : fqbn
}

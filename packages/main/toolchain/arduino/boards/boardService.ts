/** What the Arduino CLI knows of boards. Except in a search, a run that fails reads as "nothing found". */

import { nameDistance } from '@larkspan/core/text/nameDistance.ts'
import type { BoardDetails, BoardName, ConnectedBoard } from '@larkspan/core/types/arduino.ts'
import { searchIndexes } from '../boardIndexes.ts'
import { searchOperands } from '../cli/operands.ts'
import { runCLIJson } from '../cli/runCli.ts'
import { readBoardDetails, readBoardNames, readConnectedBoards } from './boardRecords.ts'

/** The ports of this machine, each with the board that was recognised on it. */
export const listBoards = async (): Promise<ConnectedBoard[]> => readConnectedBoards(await ask('list'))

/** The boards of the installed platforms. */
export const listAllBoards = async (search?: string): Promise<BoardName[]> =>
  readBoardNames(await ask('listall', ...searchOperands(search)))

/**
 * Finds boards of platforms that are not installed too; those have no `fqbn`. The board of exactly this name or id comes
 * first, then those whose name begins so. Throws why it failed.
 */
export const searchBoards = async (query: string): Promise<BoardName[]> => {
  const args = ['board', 'search', ...searchOperands(query)]
  const found = await searchIndexes(async () => readBoardNames(await runCLIJson(args, { strict: true })))
  return found.sort((a, b) => boardDistance(query, a) - boardDistance(query, b))
}

/** The maker's name may be left out: nobody who asks for an "Uno" means the "Arduino UNO R4 Minima". */
const boardDistance = (query: string, { name, fqbn }: BoardName) => {
  const [maker, , id = ''] = fqbn.split(':')
  return nameDistance(query, name, name.replace(/^Arduino /i, ''), fqbn, id, `${maker} ${id}`)
}

/** The board that was asked for, when its platform is missing: no installed one has just this name, or none is alike. */
export function missingBoard(
  query: string,
  found: BoardName[],
  installed: BoardName[],
): BoardName | undefined {
  const [nearest] = found
  if (!nearest?.platformId || nearest.fqbn) return undefined
  const isNamed = (board: BoardName) => boardDistance(query, board) === 0
  return installed.length === 0 || (isNamed(nearest) && !installed.some(isNamed)) ? nearest : undefined
}

/** For a board that the CLI does not know, the record holds only the id that was asked for. */
export const getBoardDetails = async (fqbn: string): Promise<BoardDetails> =>
  readBoardDetails(await ask('details', '-b', fqbn), fqbn)

const ask = (...args: string[]) => runCLIJson(['board', ...args])

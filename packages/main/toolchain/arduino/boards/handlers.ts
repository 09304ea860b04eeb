/** The page's requests about boards. */

import type { BoardDetails } from '@larkspan/core/types/arduino.ts'
import type { SomeHandlers } from '../../../base/handlerTypes.ts'
import { writeBoardDefaults } from '../../../workspace/project/boardDefaults.ts'
import { validateProjectPath } from '../../../workspace/project/trust.ts'
import { effectiveFQBN } from '../compile/boardOptions.ts'
import { gatedChange, gatedQuery } from '../gate.ts'
import { getBoardDetails, listAllBoards, listBoards, searchBoards } from './boardService.ts'
import { filterByInstalledPlatforms } from './installedPlatforms.ts'

export const boardHandlers = {
  'board:list': () => gatedQuery([], listBoards),
  'board:listAll': ({ search }) =>
    gatedQuery([], () => listAllBoards(search).then(filterByInstalledPlatforms)),
  'board:search': ({ query }) => gatedQuery([], () => searchBoards(query).then(filterByInstalledPlatforms)),
  'board:details': ({ fqbn }) => gatedQuery<BoardDetails | null>(null, () => getBoardDetails(fqbn)),
  'board:attach': ({ projectPath, fqbn, port }) =>
    gatedChange(() =>
      writeBoardDefaults(validateProjectPath(projectPath), effectiveFQBN(fqbn, projectPath), port),
    ),
} satisfies SomeHandlers

/** The page's requests about boards. */
import { join } from 'node:path'
import type { BoardDetails } from '@larkspan/core/types/arduino.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import type { SomeHandlers } from '../../../base/handlerTypes.ts'
import { validateProjectPath } from '../../../workspace/project/trust.ts'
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
    gatedChange(() => {
      const file = validateProjectPath(join(projectPath, 'project.yaml'))
      writeStoredFile(file, `default_fqbn: ${fqbn}\n${port ? `default_port: ${port}\n` : ''}`)
    }),
} satisfies SomeHandlers

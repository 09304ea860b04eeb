/** What a compile or an upload is about: the folder and the board that its arguments name. */
import { isAbsolute } from 'node:path'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { makePathHelpers } from '@larkspan/system/makePathHelpers.ts'
import { say } from '../../../base/say.ts'
import type { ToolContext } from '../../../base/tools/toolContext.ts'
import { searchBoards } from '../boards/boardService.ts'
import { grpcConnection } from '../daemon/grpcConnection.ts'
import { lookupBoardFqbn } from './lookupBoardFqbn.ts'

/** The open project, or the folder of that name or path in the workspace; only the user may name another. Throws for none. */
export function resolveProjectDir(sketchPath: string, { scope, trusted }: ToolContext): string {
  if (trusted && isAbsolute(sketchPath) && isFolder(sketchPath)) return sketchPath
  const folder =
    sketchPath && sketchPath !== scope.projectPath
      ? makePathHelpers(scope.workspacePath).resolveProjectName(sketchPath)
      : scope.projectPath
  if (folder && isFolder(folder)) return folder
  throw new Error(say('build.projectNotFound', { path: folder || sketchPath || '(none)' }))
}

/** The id of a board that is given by its id or by its name; nothing for a name that nobody knows. */
export async function resolveFQBN(board: string): Promise<string | undefined> {
  if (board.includes(':')) return board
  const name = board.trim().toLowerCase()
  const found = grpcConnection.isConnected() ? await searchBoards(board).catch(() => []) : []
  return (
    found.find((other) => other.fqbn && other.name.toLowerCase() === name)?.fqbn ||
    lookupBoardFqbn(board) ||
    undefined
  )
}

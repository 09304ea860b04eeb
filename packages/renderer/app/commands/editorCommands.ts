/** The code editor's own commands, as entries of the palette. */
import { editorActions, runEditorAction } from '../../features/editor/editorActions.ts'
import type { Command } from './Command.ts'
import { COMMANDS } from './commands.ts'

/** Without those that the menus have as well. */
export const editorCommands = (): Command[] =>
  editorActions()
    .filter((action) => !COMMANDS.some(({ id }) => id === `edit.${action.id}`))
    .map(({ id, label, alias, keys }) => ({
      id: `editor.${id}`,
      title: () => label,
      keywords: alias,
      needsOnePiece: true,
      keys,
      run: () => runEditorAction(id),
    }))

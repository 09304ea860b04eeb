import { relative } from 'node:path'
import { toPromptPath } from '../prompt/summarizeProjectFiles.ts'

/** What a first try did stays in the files when it leaves the chat: asked again, the model would raise a value twice. */
export function tellOfReplacedTurns(changedFiles: string[], workspacePath: string): string {
  if (changedFiles.length === 0) return ''
  const paths = changedFiles.map((path) => toPromptPath(relative(workspacePath, path))).join(', ')
  return `\n\n## CHANGED BY TURNS THAT YOU NO LONGER SEE\n${paths}\nThe user's last message replaces an earlier part of the chat. What you did to these files then, and perhaps to others by commands, is still there, all or part of it. Call read_file first and keep what the user has written since. Your own work you may finish, improve or replace as the message asks, but add, raise or move nothing a second time.`
}

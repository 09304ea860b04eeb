import { relative } from 'node:path'
import { fileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { toPromptPath } from '../prompt/summarizeProjectFiles.ts'

/** What a first try did stays in the files when it leaves the chat: asked again, the model would raise a value twice. */
export function tellOfReplacedTurns(userMessageId = '', workspacePath: string): string {
  const files = userMessageId ? fileChangeTracker.filesChangedFor(userMessageId) : []
  if (files.length === 0) return ''
  const paths = files.map((path) => toPromptPath(relative(workspacePath, path))).join(', ')
  return `\n\n## DONE ALREADY, BY TURNS THAT YOU NO LONGER SEE\n${paths}\nThe user's last message replaces an earlier part of the chat. What you did to these files then still stands there: build on it or change it, but do not do it a second time.`
}

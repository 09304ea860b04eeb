import { existsSync } from 'node:fs'
import { sendToPage } from '../base/events.ts'
import { readFile } from '../workspace/project/fileContent.ts'
import { readWorkingFile } from './workingFile.ts'

/** Tells the page of files that were rewritten at the user's wish, so that open tabs and the file tree follow. */
export async function announceRewritten(paths: string[]): Promise<void> {
  if (paths.length === 0) return
  for (const path of paths) {
    if (!existsSync(path)) sendToPage('ai:fileChanged', { path, content: '', deleted: true, source: 'user' })
    else await announceText(path)
  }
  sendToPage('project:fsChanged', { structural: true, changed: [], removed: [] })
}

async function announceText(path: string): Promise<void> {
  if ((await readWorkingFile(path)).kind !== 'text') return
  try {
    // Read as the editor reads it, or its tab would differ from the file.
    sendToPage('ai:fileChanged', { path, content: await readFile(path), source: 'user' })
  } catch (error) {
    console.warn('[Git] A rewritten file could not be read:', error)
  }
}

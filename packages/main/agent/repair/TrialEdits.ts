/** Edits of a project's files that can be taken back to the byte, without ever taking back one of the user's. */
import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { applyEdit } from '@larkspan/core/text/applyEdit.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { readFile, writeFile } from '../../workspace/project/fileContent.ts'
import { markProjectWritten } from '../../workspace/project/watcher.ts'

export class TrialEdits {
  readonly #files = new Map<string, { original: Buffer; written: Buffer }>()

  /** False unless `oldText` stands in the file exactly once. Throws what the disk says. */
  async apply(path: string, oldText: string, newText: string): Promise<boolean> {
    const { text } = applyEdit(await readFile(path), oldText, newText)
    if (text === undefined) return false
    const before = readFileSync(path)
    writeFile(path, text)
    // What the user has saved since the last edit is the new original.
    const known = this.#files.get(path)
    const original = known?.written.equals(before) ? known.original : before
    this.#files.set(path, { original, written: readFileSync(path) })
    sendToPage('ai:fileChanged', { path, content: text })
    return true
  }

  /** Gives the lines that tell the user what became of the files. */
  async restore(): Promise<string[]> {
    const lines = new Set<string>()
    for (const [path, { original, written }] of this.#files) {
      const file = basename(path)
      try {
        if (!readFileSync(path).equals(written)) {
          lines.add(say('repair.leftAlone', { file }))
          continue
        }
        writeStoredFile(path, original)
        markProjectWritten(path)
        // The user may have gone on to another project: only a tab that is open follows.
        sendToPage('ai:fileChanged', { path, content: await readFile(path), withoutTab: true })
        lines.add(say('repair.restored'))
      } catch (error) {
        lines.add(say('repair.notRestored', { file, reason: errorText(error) }))
      }
    }
    return [...lines]
  }
}

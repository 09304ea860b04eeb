/** Edits of a project's files that can be taken back to the byte, without ever taking back one of the user's. */
import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { applyEdit } from '@larkspan/core/text/applyEdit.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { readFile } from '../../workspace/project/fileContent.ts'
import { markProjectWritten } from '../../workspace/project/watcher.ts'
import { readPriorFile, untilUndisturbed, writeAsRead } from '../tools/files/changeFile.ts'

export class TrialEdits {
  readonly #files = new Map<string, { original: Buffer; written: Buffer }>()

  /** False unless `oldText` stands in the file exactly once. Throws what the disk says. */
  apply(path: string, oldText: string, newText: string): boolean {
    return untilUndisturbed(() => {
      const prior = readPriorFile(path)
      const { text } = applyEdit(prior.text ?? '', oldText, newText)
      if (text === undefined) return false
      const written = writeAsRead(prior, text)
      const before = Buffer.from(prior.snapshot ?? '')
      // What the user has saved since the last edit is the new original.
      const known = this.#files.get(path)
      const original = known?.written.equals(before) ? known.original : before
      this.#files.set(path, { original, written })
      sendToPage('ai:fileChanged', { path, content: text })
      return true
    })
  }

  /** Gives the lines that tell the user what became of the files. */
  async restore(): Promise<string[]> {
    const lines = new Set<string>()
    for (const [path, { original, written }] of this.#files) {
      const file = basename(path)
      try {
        let isOurs = readFileSync(path).equals(written)
        const isWanted = (at: string) => (isOurs = readFileSync(at).equals(written))
        if (isOurs) writeStoredFile(path, original, { isWanted })
        if (!isOurs) {
          lines.add(say('repair.leftAlone', { file }))
          continue
        }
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

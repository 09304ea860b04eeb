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

  /** False unless `oldText` stands in the file exactly once, `unseen` stretches aside. Throws what the disk says. */
  apply(path: string, oldText: string, newText: string, unseen: string[]): boolean {
    return untilUndisturbed(() => {
      const prior = readPriorFile(path)
      const text = editSeen(prior.text ?? '', unseen, oldText, newText)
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

/** A model means the place that it has seen, whatever stands elsewhere. */
function editSeen(text: string, unseen: string[], oldText: string, newText: string): string | undefined {
  const seen = unseen.reduce((rest, part) => rest.replace(part, '\0'), text)
  const restore = (edited: string) => unseen.reduce((rest, part) => rest.replace('\0', () => part), edited)
  // The user may have changed an unseen stretch meanwhile.
  const edited = applyEdit(restore(seen) === text ? seen : text, oldText, newText).text
  return edited && restore(edited)
}

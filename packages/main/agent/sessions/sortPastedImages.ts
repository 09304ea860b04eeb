import { rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import { findUserMessages } from '@larkspan/engine/sessions/sessionStore.ts'
import { listNames, statOf } from '@larkspan/system/lookAround.ts'
import { pastedImagesFolder } from '../../workspace/project/savePastedImage.ts'
import { pickedFiles } from '../../workspace/project/trust.ts'
import { keptMessages } from '../../workspace/project/unsavedTexts.ts'

/** Of the pictures that earlier runs have left, the agent may go on reading those of saved chats. The others go. */
export function sortPastedImages(): void {
  const folder = pastedImagesFolder()
  const names = listNames(folder)
  if (names.length === 0) return
  const messages = findUserMessages(basename(folder))
  const unsent = keptMessages().picked
  for (const name of names) {
    const path = join(folder, name)
    if (!messages || messages.some((message) => message.includes(name))) pickedFiles.add(path)
    // A younger one may stand in the composer.
    else if (!unsent.includes(path) && (statOf(path)?.mtimeMs ?? 0) < performance.timeOrigin)
      rmSync(path, { force: true })
  }
}

import { rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import { findMessages } from '@larkspan/engine/sessions/sessionStore.ts'
import { listNames, statOf } from '@larkspan/system/lookAround.ts'
import { pastedImagesFolder, pastedTextsFolder } from '../../workspace/project/savePasted.ts'
import { pickedFiles } from '../../workspace/project/trust.ts'
import { keptMessages } from '../../workspace/project/unsavedTexts.ts'

/** Of what was pasted in earlier runs, the agent may go on reading what saved chats hold. The rest goes. */
export function sortPastedFiles(): void {
  for (const folder of [pastedImagesFolder(), pastedTextsFolder()]) sortFolder(folder)
}

function sortFolder(folder: string): void {
  const names = listNames(folder)
  if (names.length === 0) return
  // Also the agent's: what the user has said about a plan stands there.
  const messages = findMessages(basename(folder))
  const unsent = keptMessages().picked
  for (const name of names) {
    const path = join(folder, name)
    if (!messages || messages.some((message) => message.includes(name))) pickedFiles.add(path)
    // A younger one may stand in the composer.
    else if (!unsent.includes(path) && (statOf(path)?.mtimeMs ?? 0) < performance.timeOrigin)
      rmSync(path, { force: true })
  }
}

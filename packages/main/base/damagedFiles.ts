/** Stored files of ours that turn out to be damaged. The user hears in the inbox what was lost, and where the old file lies. */
import { renameSync } from 'node:fs'
import { errorText } from '@larkspan/core/result.ts'
import { noteInInbox } from './inboxNotes.ts'
import { say } from './say.ts'

type Lost = 'settings' | 'tasks' | 'undo' | 'checkpoints' | 'recent' | 'plugins'

export function tellOfDamage(lost: Lost, backup: string): void {
  noteInInbox({
    title: say('damaged.title', { lost: say(`damaged.${lost}`) }),
    body: say('damaged.body', { backup }),
  })
}

/** Makes room for a new file. Where it answers false the old one is still there, and must not be overwritten. */
export function setAside(path: string, lost: Lost, reason: unknown): boolean {
  const backup = `${path}.corrupt-${Date.now()}.bak`
  const problem = `[Storage] ${path} 读取失败（${errorText(reason)}）`
  try {
    renameSync(path, backup)
  } catch (error) {
    console.error(`${problem}，留档也失败（${errorText(error)}）：本次拒绝覆盖`)
    return false
  }
  console.warn(`${problem}，已留档到 ${backup}`)
  tellOfDamage(lost, backup)
  return true
}

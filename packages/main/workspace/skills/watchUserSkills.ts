import { type FSWatcher, watch } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { isFolder, listNames } from '@larkspan/system/lookAround.ts'
import { sendToPage } from '../../base/events.ts'
import { sharedSkillDirs, skillsRoot } from './skillFiles.ts'

const SETTLE_MS = 300

let watchers: FSWatcher[] = []
let settling: NodeJS.Timeout | undefined

/**
 * Tells the page when a skill has changed on disk. Each skill's folder is watched by itself: a recursive watch would
 * walk all that a skill keeps beside its text, installed packages included.
 */
export function watchUserSkills(): void {
  stopWatchingSkills()
  for (const root of [skillsRoot(), ...sharedSkillDirs()]) {
    if (isFolder(root)) for (const name of ['', ...listNames(root)]) watchFolder(join(root, name))
    else watchFolder(dirname(root), basename(root))
  }
}

export function stopWatchingSkills(): void {
  clearTimeout(settling)
  for (const watcher of watchers) watcher.close()
  watchers = []
}

function watchFolder(folder: string, onlyEntry?: string): void {
  if (!isFolder(folder)) return
  try {
    const watcher = watch(
      folder,
      { persistent: false },
      (_, entry) => (!onlyEntry || entry === onlyEntry) && noteChange(),
    )
    watchers.push(watcher.on('error', () => watcher.close()))
  } catch (error) {
    console.warn(`[Skills] ${folder} is not watched:`, errorText(error))
  }
}

function noteChange(): void {
  clearTimeout(settling)
  settling = setTimeout(() => {
    watchUserSkills() // folders may have come or gone
    sendToPage('skills:changed')
  }, SETTLE_MS)
}

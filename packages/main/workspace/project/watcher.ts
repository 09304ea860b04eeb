/** Tells, batch by batch, what other programs change in the open project. Our own saves are not reported. */
import { resolve } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import type { ProjectFsChange } from '@larkspan/core/types/project.ts'
import { isFolder, stampOf } from '@larkspan/system/lookAround.ts'
import { sendToPage } from '../../base/events.ts'
import { type FolderEvent, FolderWatch } from './FolderWatch.ts'
import { isHiddenFile, isHiddenFolder } from './scanProjectFiles.ts'

/** On top of the time for which the watch lets each path settle. */
const FLUSH_DELAY_MS = 50

/** The tree must hear of files that we add or delete ourselves too; `byOthers` leaves those out. */
type Listener = (change: ProjectFsChange, byOthers: string[]) => void

const emptyBatch = () => ({
  structural: false,
  changed: new Set<string>(),
  removed: new Set<string>(),
  byOthers: new Set<string>(),
})

const listeners = new Set<Listener>([(change) => sendToPage('project:fsChanged', change)])
/** Each file as we left it, which may be deleted. */
const selfWrites = new Map<string, string | undefined>()
let watched: { folder: string; watch: FolderWatch } | undefined
let batch = emptyBatch()
let flushTimer: NodeJS.Timeout | undefined

/** Moves the one watch to a folder; the empty text stops it. */
export function startProjectWatcher(folder: string): void {
  if (folder === watched?.folder) return
  stopWatcher()
  if (folder) watched = { folder, watch: new FolderWatch(folder, { isIgnored, onEvent: queue }) }
}

export function stopWatcher(): void {
  watched?.watch.close()
  watched = undefined
  clearTimeout(flushTimer)
  batch = emptyBatch()
  selfWrites.clear()
}

/** Hears the batches that the page hears, until the returned function is called. */
export function addProjectWatcherListener(listener: Listener): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Whoever writes a project's file says so here afterwards, or the editor takes the write for another program's. */
export function markProjectWritten(path: string): void {
  selfWrites.set(resolve(path), stampOf(path))
}

/**
 * Whether the file is as we have just written it: another program's write right after ours comes in the same event.
 * Asking uses the mark up, so only one watch may ask about a file.
 */
export function consumeSelfWrite(path: string): boolean {
  const isAsWritten = selfWrites.has(path) && selfWrites.get(path) === stampOf(path)
  selfWrites.delete(path)
  return isAsWritten
}

export function isIgnored(name: string, isFolder: boolean): boolean {
  return name.endsWith('.tmp') || (isFolder ? isHiddenFolder(name) : isHiddenFile(name))
}

function queue(event: FolderEvent, path: string): void {
  const isOurs = consumeSelfWrite(path)
  if (isOurs && event === 'change') return
  if (!isOurs && !event.endsWith('Dir')) batch.byOthers.add(path)
  batch.structural ||= event !== 'change'
  if (event === 'add' || event === 'change') batch.changed.add(path)
  if (event === 'unlink') {
    batch.changed.delete(path) // in both lists it would count as written again
    batch.removed.add(path)
  }
  clearTimeout(flushTimer)
  flushTimer = setTimeout(flush, FLUSH_DELAY_MS)
}

function flush(): void {
  const change = {
    structural: batch.structural,
    changed: [...batch.changed],
    removed: [...batch.removed],
    isGone: !isFolder(watched?.folder ?? ''),
  }
  const byOthers = [...batch.byOthers]
  batch = emptyBatch()
  for (const listener of listeners) {
    try {
      listener(change, byOthers)
    } catch (error) {
      console.warn('[Watcher] A listener failed:', errorText(error))
    }
  }
}

/** Tells the page when the repository that it shows has moved: by a commit, a switch or a push in a terminal, say. */
import { join } from 'node:path'
import { sendToPage } from '../../base/events.ts'
import { FolderWatch } from '../../workspace/project/FolderWatch.ts'

/** One command of git changes several files. */
const QUIET_MS = 100

let followed: { gitDir: string; watches: FolderWatch[] } | undefined
let timer: NodeJS.Timeout | undefined

/** Moves the one watch to another `.git`; the empty text ends it. */
export function followRepo(gitDir: string): void {
  if (gitDir === followed?.gitDir) return
  for (const watch of followed?.watches ?? []) watch.close()
  clearTimeout(timer)
  followed = undefined
  // HEAD and the index lie at the top. The other folders can hold very many.
  if (gitDir) followed = { gitDir, watches: [watchFiles(gitDir), watchFiles(join(gitDir, 'refs'), true)] }
}

const watchFiles = (folder: string, withFolders = false) =>
  new FolderWatch(folder, {
    isIgnored: (name, isFolder) => name.endsWith('.lock') || (isFolder && !withFolders),
    onEvent() {
      clearTimeout(timer)
      timer = setTimeout(() => sendToPage('git:changed'), QUIET_MS)
    },
  })

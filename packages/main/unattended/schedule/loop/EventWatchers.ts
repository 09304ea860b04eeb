/** Watches the workspaces of tasks that wait for a change of files. The open project has a watch of its own. */
import { errorText } from '@larkspan/core/result.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { within } from '@larkspan/system/pathGuard.ts'
import { type FolderEvent, FolderWatch } from '../../../workspace/project/FolderWatch.ts'
import { getCurrentProjectPath } from '../../../workspace/project/trust.ts'
import { consumeSelfWrite, isIgnored } from '../../../workspace/project/watcher.ts'
import { log } from '../log.ts'
import { listEventTasks } from '../store/tasks.ts'

const MAX_WORKSPACES = 4
const FLUSH_MS = 250

export class EventWatchers {
  readonly #onChanges: (paths: string[]) => void
  readonly #watches = new Map<string, FolderWatch>()
  readonly #changed = new Set<string>()
  #flush: NodeJS.Timeout | undefined
  #lastWarning = ''

  constructor(onChanges: (paths: string[]) => void) {
    this.#onChanges = onChanges
  }

  /** Brings the watches in line with the tasks and the open project. */
  sync(): void {
    const tasks = listEventTasks().filter(({ triggerKind }) => triggerKind === 'file_change')
    const wanted = [...new Set(tasks.map((task) => task.workspacePath))].filter(
      (path) => !isInOpenProject(path),
    )
    const existing = wanted.filter(isFolder)
    this.#watchOnly(existing.slice(0, MAX_WORKSPACES))

    if (existing.length > MAX_WORKSPACES)
      this.#warn(
        `有 ${existing.length} 个事件任务工作区要监听，超过上限 ${MAX_WORKSPACES}：只监听了 ${this.#watches.size} 个，其余任务不会被文件变化触发（改用时间/退避式计划，或删掉多余的事件任务）`,
      )
    else if (existing.length < wanted.length)
      this.#warn(
        `有 ${wanted.length - existing.length} 个事件任务的工作区不存在（目录被删/改名？）→ 不会被文件变化触发`,
      )
    else this.#lastWarning = ''
  }

  /** Why no change in that workspace is heard; null when it is. */
  whyUnheard(workspace: string): 'folderGone' | 'tooManyFolders' | null {
    if (this.#watches.has(workspace) || isInOpenProject(workspace)) return null
    return isFolder(workspace) ? 'tooManyFolders' : 'folderGone'
  }

  stop(): void {
    this.#watchOnly([])
    clearTimeout(this.#flush)
  }

  #watchOnly(folders: string[]): void {
    for (const [folder, watch] of this.#watches) {
      if (folders.includes(folder)) continue
      watch.close()
      this.#watches.delete(folder)
    }
    for (const folder of folders.filter((folder) => !this.#watches.has(folder))) {
      const watch = new FolderWatch(folder, {
        isIgnored,
        onEvent: (event, path) => this.#note(event, path),
        onUnwatchable: (error) =>
          this.#warn(`事件工作区监听：${folder} 的部分目录无法监听（${errorCode(error)}）`),
      })
      this.#watches.set(folder, watch)
      log(`事件工作区监听：开始监听 ${folder}`)
    }
  }

  #note(event: FolderEvent, path: string): void {
    // The mark of our own write is used up by looking at it, and inside the project its own watch needs it.
    if (event.endsWith('Dir') || isInOpenProject(path)) return
    if (consumeSelfWrite(path)) return
    this.#changed.add(path)
    clearTimeout(this.#flush)
    this.#flush = setTimeout(() => {
      const paths = [...this.#changed]
      this.#changed.clear()
      this.#onChanges(paths)
    }, FLUSH_MS)
  }

  #warn(warning: string): void {
    if (warning !== this.#lastWarning) log(warning)
    this.#lastWarning = warning
  }
}

const errorCode = (error: unknown) => (error as NodeJS.ErrnoException).code ?? errorText(error)

const isInOpenProject = (path: string) => within(getCurrentProjectPath(), path)

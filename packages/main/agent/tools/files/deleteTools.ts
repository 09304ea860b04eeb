/** `delete_file` and `delete_folder`. What goes is recorded for undo, or the answer says where it is, or that it is gone. */
import { randomBytes } from 'node:crypto'
import { lstatSync, readdirSync, rmdirSync, unlinkSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { toolError } from '@larkspan/core/agent/toolError.ts'
import {
  type FolderSnapshot,
  listEntries,
  MAX_SNAPSHOT_BYTES,
  type Snapshot,
  safeReadFile,
} from '@larkspan/engine/changes/snapshots.ts'
import { movePath } from '@larkspan/system/movePath.ts'
import { paced } from '@larkspan/system/paced.ts'
import { within } from '@larkspan/system/pathGuard.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { invalidArgsError, trimmedArg } from '../../../base/tools/toolArgs.ts'
import { deleteFile } from '../../../workspace/project/fileOperations.ts'
import { announceFile } from './changeFile.ts'

const NAMES_NOTHING = ['', '.', '/', '\\']

export const deleteFileTool: AgentTool = {
  name: 'delete_file',
  description:
    'Delete a file or an empty directory inside the workspace. For a directory that is not empty, use delete_folder.',
  parameters: schema.object(
    { file_path: schema.string('The file or empty directory, relative to the workspace.') },
    ['file_path'],
  ),
  async run(args, run) {
    const written = trimmedArg(args.file_path)
    const path = NAMES_NOTHING.includes(written) ? undefined : run.resolveEntry(written)
    if (!path || isWorkspace(path, run))
      return invalidArgsError('delete_file', say('delete.badFile'), say('delete.whichFile'))
    const stat = examine(path)
    if (stat.isDirectory() && readdirSync(path).length > 0) {
      return toolError(`Directory not empty: ${path}. Delete its contents first.`)
    }
    const before = stat.isFile() ? safeReadFile(path) : null
    run.signal.throwIfAborted()
    if (stat.isFile() && before === null) return `Deleted File: ${path}\n${await discard(path, run)}`
    if (stat.isDirectory()) rmdirSync(path)
    else unlinkSync(path)
    if (before !== null) run.tracker.track({ kind: 'file', path, before, after: null })
    announceFile({ path, content: '', deleted: true }, run)
    return stat.isDirectory()
      ? `Deleted Directory: ${path}`
      : `Deleted File: ${path}${before === null ? `\n${say('delete.notRecorded')}` : ''}`
  },
}

export const deleteFolderTool: AgentTool = {
  name: 'delete_folder',
  description:
    'Delete a whole directory inside the workspace, with all that is in it, after one confirmation. Never the workspace root.',
  parameters: schema.object({ folder: schema.string('The directory, relative to the workspace.') }, [
    'folder',
  ]),
  async run(args, run) {
    const written = trimmedArg(args.folder)
    if (NAMES_NOTHING.includes(written))
      return invalidArgsError('delete_folder', say('delete.badFolder'), say('delete.whichFolder'))
    const path = run.resolveEntry(written)
    if (isWorkspace(path, run)) return toolError(say('delete.workspace'))
    if (!examine(path).isDirectory()) return toolError(say('delete.notFolder', { path }))

    const record = run.tracker.recorder()
    const before = await snapshotDir(path, run.signal)
    run.signal.throwIfAborted()
    if (!before) return `Deleted folder: ${path}\n${await discard(path, run, record)}`
    // Gone in one step: a removal that is still at work when the user undoes it would leave half a folder.
    const doomed = join(dirname(path), `.${randomBytes(8).toString('hex')}.tmp`)
    movePath(path, doomed)
    if (Object.keys(before).length > 0) record({ kind: 'folder', path, before, after: null })
    announceFile({ path, content: '', deleted: true }, run)
    await rm(doomed, { recursive: true })
    return `Deleted folder: ${path}`
  },
}

/** What is too large to be recorded moves into the system's trash, if that takes it. Gives what the model should know. */
async function discard(path: string, run: ToolRun, record = run.tracker.recorder()): Promise<string> {
  const isInTrash = await deleteFile(dirname(path), basename(path))
  if (!isInTrash) await rm(path, { recursive: true })
  record({ kind: 'folder', path, before: {}, after: null })
  announceFile({ path, content: '', deleted: true }, run)
  return say(isInTrash ? 'delete.inTrash' : 'delete.notRecorded')
}

/** Nothing for a folder that is too large to be held. */
async function snapshotDir(folder: string, signal: AbortSignal): Promise<FolderSnapshot | undefined> {
  const entries: [string, Snapshot][] = []
  let bytes = 0
  for await (const { name, size } of paced(listEntries(folder), signal)) {
    bytes += size ?? 0
    if (bytes > MAX_SNAPSHOT_BYTES) return undefined
    entries.push([name, size === undefined ? null : safeReadFile(join(folder, name))])
  }
  return Object.fromEntries(entries)
}

/** The path is inside the workspace already, so it can hold the workspace only by being it. */
const isWorkspace = (path: string, run: ToolRun) => within(path, run.resolvePath('.'))

function examine(path: string) {
  const stat = lstatSync(path, { throwIfNoEntry: false })
  if (!stat) throw new Error(say('delete.notFound', { path }))
  return stat
}

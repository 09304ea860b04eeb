/** What a run has changed in its isolated copy, as the user reviews it. It is stored and passed on as JSON text. */
import { changedBlocks } from '../diff/changedBlocks.ts'
import { fieldsOf, parseJson } from '../json/jsonFields.ts'

export interface RunPatch {
  /** The real folder to which the paths belong. */
  workspace: string
  files: PatchFile[]
}

export interface PatchFile {
  /** Relative, with "/" between its segments. */
  path: string
  /** Null for a new file. */
  before: string | null
  /** Null for a deleted one. */
  after: string | null
  /** Only "file" is ever applied. */
  kind: string
}

export interface SkippedFile {
  path: string
  reason: string
}

export interface PatchApplyResult {
  /** Entries that are now as the patch wants them: written, deleted, or found so. */
  applied: number
  deleted: number
  appliedPaths: string[]
  deletedPaths: string[]
  skipped: SkippedFile[]
  notSelected: number
}

/** Null for a text that is no patch. Older patches list a file once for each write; it comes back once. */
export function parsePatch(text: string): RunPatch | null {
  const patch = fieldsOf(parseJson(text))
  if (!Array.isArray(patch.files)) return null
  const files = patch.files.map(fieldsOf).map(({ path, before, after, kind }) => ({
    path: String(path ?? ''),
    before: textOrNull(before),
    after: textOrNull(after),
    kind: String(kind ?? 'file'),
  }))
  return { workspace: String(patch.workspace ?? ''), files: mergeEntries(files.filter(({ path }) => path)) }
}

/** One entry for each path, from before its first change to after its last. */
export function mergeEntries(files: readonly PatchFile[]): PatchFile[] {
  const merged = new Map<string, PatchFile>()
  for (const file of files) merged.set(file.path, { ...file, before: (merged.get(file.path) ?? file).before })
  return [...merged.values()]
}

/** How many lines the diffs of the files show as added and as removed. */
export function patchStats(files: readonly PatchFile[]): { added: number; removed: number } {
  const blocks = files.flatMap(({ before, after }) => changedBlocks(before ?? '', after ?? ''))
  return {
    added: blocks.reduce((sum, { added }) => sum + added.length, 0),
    removed: blocks.reduce((sum, { removed }) => sum + removed, 0),
  }
}

const textOrNull = (value: unknown) => (value === undefined || value === null ? null : String(value))

/**
 * The only road from a run to the user's files. What the user has written since stays: a file whose changed lines touch
 * the run's is left as it is. Nothing waits between that look and the writing.
 */
import { existsSync, rmSync } from 'node:fs'
import { resolve } from 'node:path'
import { isCircuit } from '@larkspan/core/circuit/isCircuit.ts'
import { type LineSpan, mergeTexts } from '@larkspan/core/diff/mergeTexts.ts'
import { errorText } from '@larkspan/core/result.ts'
import { type PatchApplyResult, type PatchFile, parsePatch } from '@larkspan/core/unattended/runPatch.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { staysWithin, within } from '@larkspan/system/pathGuard.ts'
import { readPriorFile } from '../../agent/tools/files/changeFile.ts'
import { listSkipped } from '../../base/listSkipped.ts'
import { say } from '../../base/say.ts'
import { announceRewritten } from '../../git/announceRewritten.ts'
import { writeFile } from '../../workspace/project/fileContent.ts'
import { markProjectWritten } from '../../workspace/project/watcher.ts'

/** Windows reads a name without its trailing dots and blanks, and knows `.git` by a short name too. */
const VERSION_CONTROL_FOLDER = /^(?:\.git|\.hg|\.svn|git~1)[. ]*$/i

export interface ApplyOptions {
  allowDelete?: boolean
  /** The paths to apply; all when absent. */
  only?: readonly string[]
}

/** Never rejects: what cannot be applied is skipped with its reason. Open tabs follow the files. */
export async function applyRunPatch(
  folder: string,
  text: string,
  options: ApplyOptions = {},
): Promise<PatchApplyResult> {
  const { allowDelete = false, only } = options
  const root = resolve(folder)
  const result: PatchApplyResult = {
    applied: 0,
    deleted: 0,
    appliedPaths: [],
    deletedPaths: [],
    skipped: [],
    notSelected: 0,
  }
  const refuseAll = (path: string, reason: string) => ({ ...result, skipped: [{ path, reason }] })
  const patch = parsePatch(text)
  if (!patch) return refuseAll(say('patch.whole'), say('patch.unparsable'))
  if (!folder || !isFolder(root))
    return refuseAll(say('patch.workspace'), say('isolation.noWorkspace', { path: root }))

  const selected = patch.files.filter(({ path }) => only?.includes(path) ?? true)
  result.notSelected = patch.files.length - selected.length
  for (const file of selected) {
    const reason = refusalOf(file, root, allowDelete) ?? applyFile(file, resolve(root, file.path))
    if (reason) result.skipped.push({ path: file.path, reason })
    else {
      result.applied = result.appliedPaths.push(file.path)
      if (file.after === null) result.deleted = result.deletedPaths.push(file.path)
    }
  }
  await announceRewritten(result.appliedPaths.map((path) => resolve(root, path)))
  return result
}

export function describeApplyResult({ applied, deleted, skipped }: PatchApplyResult): string {
  const base = say(deleted > 0 ? 'patch.appliedWithDeletions' : 'patch.applied', { applied, deleted })
  if (skipped.length === 0) return base
  return say('patch.skipped', { base, count: skipped.length, list: listSkipped(skipped) })
}

function refusalOf(
  { path, before, after, kind }: PatchFile,
  root: string,
  allowDelete: boolean,
): string | undefined {
  if (kind !== 'file') return say('patch.otherKind', { kind })
  const target = resolve(root, path)
  if (target === root || !within(root, target)) return say('patch.outside')
  const segment = path.split(/[\\/]/).find((name) => VERSION_CONTROL_FOLDER.test(name))
  if (segment) return say('patch.versionControl', { segment })
  if (!staysWithin(root, target)) return say('patch.linkOutside')
  if (after === null && !allowDelete && existsSync(target)) return say('patch.noDeletions')
  if (after === null && before === null) return say('patch.deletesNothing')
  return undefined
}

/** Answers why the file was left as it is. */
function applyFile({ before, after }: PatchFile, path: string): string | undefined {
  try {
    const prior = readPriorFile(path)
    const current = prior.snapshot === null ? null : prior.text
    if (current === after) return undefined
    if (after === null) {
      if (current !== before) return say('patch.changedNotDeleted')
      rmSync(path)
      markProjectWritten(path)
      return undefined
    }
    const merged =
      current === before ? { ok: true as const, text: after } : join(path, before, after, current)
    if (!merged.ok) return merged.reason
    if (merged.text !== current) writeFile(path, merged.text)
    return undefined
  } catch (error) {
    return say(after === null ? 'patch.deleteFailed' : 'patch.writeFailed', { reason: errorText(error) })
  }
}

type Joined = { ok: true; text: string } | { ok: false; reason: string }

/** The user's text with the run's changes in it. A file that one side has made, deleted or filled with bytes always touches. */
function join(path: string, before: string | null, after: string, current?: string | null): Joined {
  if (typeof current !== 'string' || before === null || isCircuit(path))
    return { ok: false, reason: say('patch.changedNotWritten') }
  const merged = mergeTexts(before, after, current)
  return merged.ok
    ? merged
    : { ok: false, reason: say('patch.touching', { lines: listLines(merged.touching) }) }
}

const listLines = (spans: LineSpan[]) =>
  spans
    .map(({ first, last }) => (first === last ? first : `${first}–${last}`))
    .join(say('common.listSeparator'))

import { isAbsolute, relative, sep } from 'node:path'
import { mergeEntries, type PatchFile, type RunPatch } from '@larkspan/core/unattended/runPatch.ts'
import type { TurnBatch } from '@larkspan/engine/changes/FileChange.ts'
import type { Snapshot } from '@larkspan/engine/changes/snapshots.ts'
import { decodeText } from '@larkspan/system/decodeText.ts'

/** What a turn's tools changed inside the copy `dir`, as the text of a `RunPatch`; null when nothing has changed. */
export function buildPatchFromBatch(
  batch: Pick<TurnBatch, 'changes'>,
  dir: string,
  workspace: string,
): string | null {
  const entries = batch.changes.flatMap(({ kind, path, before, after }): PatchFile[] => {
    const segments = relative(dir, path).split(sep)
    if (!segments[0] || segments[0] === '..' || isAbsolute(segments.join(sep))) return []
    return [
      { path: segments.join('/'), before: kind === 'file' ? asText(before) : '', after: asText(after), kind },
    ]
  })
  const files = mergeEntries(entries).filter(({ before, after }) => before !== after)
  return files.length > 0 ? JSON.stringify({ workspace, files } satisfies RunPatch) : null
}

const asText = (content: Snapshot) => (content === null ? null : decodeText(Buffer.from(content)).text)

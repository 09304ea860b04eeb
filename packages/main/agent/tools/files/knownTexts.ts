/** Which files a run has read or written. The user may save one in the meantime, such as while a question waits. */
import { stampOf } from '@larkspan/system/lookAround.ts'
import { say } from '../../../base/say.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'

const stamps = new WeakMap<ToolRun, Map<string, string | undefined>>()

export function noteKnown(path: string, run: ToolRun): void {
  stamps.getOrInsertComputed(run, () => new Map()).set(path, stampOf(path))
}

/** Somebody else has written the file since. */
export function isOutdated(path: string, run: ToolRun): boolean {
  const [known, now] = [stamps.get(run)?.get(path), stampOf(path)]
  return known !== undefined && now !== undefined && known !== now
}

/** For a change that does not find its place by the text itself: from memory it would undo what is new. */
export function refuseOutdated(path: string, run: ToolRun): void {
  if (isOutdated(path, run)) throw new Error(say('writeFile.outdated', { path }))
}

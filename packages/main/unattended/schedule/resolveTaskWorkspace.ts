import { resolve } from 'node:path'
import type { Result } from '@larkspan/core/result.ts'
import { statOf } from '@larkspan/system/lookAround.ts'
import { staysWithin } from '@larkspan/system/pathGuard.ts'
import { say } from '../../base/say.ts'
import { holdsHome } from '../../workspace/project/trust.ts'

/** The folder in which a task is to work. With `roots` it must lie in one of them. */
export function resolveTaskWorkspace(wanted: string, roots: string[] = []): Result<{ path: string }> {
  // Resolved, the empty path would be the program's own folder.
  if (!wanted.trim()) return { ok: false, error: say('schedule.workspace.empty') }
  const path = resolve(wanted.trim())
  const found = statOf(path)
  if (!found?.isDirectory())
    return {
      ok: false,
      error: say(found ? 'schedule.workspace.noFolder' : 'schedule.workspace.gone', { path }),
    }
  if (roots[0] && !roots.some((root) => staysWithin(root, path)))
    return { ok: false, error: say('schedule.workspace.outside', { root: resolve(roots[0]) }) }
  return holdsHome(path) ? { ok: false, error: say('schedule.workspace.isHome') } : { ok: true, path }
}

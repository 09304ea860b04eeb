/** What can start a task besides the clock, and whether it starts a given one. */
import type { ScheduledTask } from './records.ts'

export type TriggerEvent =
  /** Of a command that the agent left running. The code is null after a kill. */
  | { kind: 'process_exit'; pid: number; cmd: string; exitCode: number | null; outputFile: string }
  | { kind: 'file_change'; paths: string[] }

type Trigger = Pick<ScheduledTask, 'triggerKind' | 'triggerSpec' | 'workspacePath'>

const WILDCARDS: Record<string, string> = { '**/': '(?:.*/)?', '**': '.*', '*': '[^/]*', '?': '[^/]' }

/** The event as far as it concerns the task: of changed files those that match, relative to its workspace. */
export function matchTrigger(task: Trigger, event: TriggerEvent): TriggerEvent | undefined {
  if (task.triggerKind !== event.kind) return undefined
  const pieces = (task.triggerSpec ?? '')
    .split(',')
    // A Chinese comma may also be part of a file's name.
    .flatMap((piece) => [piece, ...piece.split('，')])
    .map((piece) => piece.trim())
    .filter(Boolean)

  if (event.kind === 'process_exit') {
    const haystack = `${event.cmd} ${event.outputFile}`.toLowerCase()
    const isMatch = pieces.length === 0 || pieces.some((piece) => haystack.includes(piece.toLowerCase()))
    return isMatch ? event : undefined
  }

  const patterns = pieces.map(patternOf)
  const paths = event.paths
    .flatMap((path) => toWorkspaceRel(path, task.workspacePath) ?? [])
    .filter((path) => patterns.length === 0 || patterns.some((pattern) => pattern.test(path)))
  return paths.length > 0 ? { kind: 'file_change', paths } : undefined
}

/** Nothing for a path outside. */
function toWorkspaceRel(path: string, workspace: string): string | undefined {
  const [inner, folder] = [normalize(path), normalize(`${workspace}/`).replace(/\/+$/, '/')]
  return inner.toLowerCase().startsWith(folder.toLowerCase()) ? inner.slice(folder.length) : undefined
}

/** A folder covers all below it, and a piece without a folder is a file's name at any depth. */
function patternOf(piece: string): RegExp {
  const glob = normalize(piece).replace(/\/$/, '/**')
  const source = glob.replace(/\*\*\/|\*\*|[*?.+^${}()|[\]]/g, (token) => WILDCARDS[token] ?? `\\${token}`)
  return new RegExp(`${glob.includes('/') ? '^' : '(?:^|/)'}${source}$`, 's')
}

const normalize = (path: string) => path.replaceAll('\\', '/').replace(/^(?:\.\/)?\/*/, '')

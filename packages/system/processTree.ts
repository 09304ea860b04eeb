/** Ending a process together with everything that it started. */
import { spawnSync } from 'node:child_process'

/**
 * Kills a process and its descendants at once. Children are found by asking the system, so that a shell's
 * jobs in process groups of their own end too. A process that is already gone is no failure.
 */
export function endProcessTree(pid: number, signal: NodeJS.Signals = 'SIGKILL'): void {
  if (process.platform === 'win32') {
    spawnSync('taskkill', ['/pid', String(pid), '/T', '/F'], { windowsHide: true })
    return
  }
  for (const member of [pid, ...listDescendants(pid)]) {
    try {
      process.kill(member, signal)
    } catch {
      // it ended by itself in the meantime
    }
  }
}

function listDescendants(root: number): number[] {
  const { stdout } = spawnSync('ps', ['-A', '-o', 'pid=,ppid='], { encoding: 'utf8' })
  const childrenOf = new Map<number, number[]>()
  for (const line of (stdout ?? '').split('\n')) {
    const [pid, parent] = line.trim().split(/\s+/).map(Number)
    if (pid && parent) childrenOf.set(parent, [...(childrenOf.get(parent) ?? []), pid])
  }
  const found: number[] = []
  for (const queue = [root]; queue.length > 0; ) {
    const children = childrenOf.get(queue.shift()!) ?? []
    found.push(...children)
    queue.push(...children)
  }
  return found
}

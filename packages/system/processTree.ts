/** Ending a process together with everything that it started. */
import { spawnSync } from 'node:child_process'
import { isAlive, waitForExit } from './processes.ts'

/** A process of another user, such as one started through `sudo`, cannot be frozen and may keep starting others. */
const MAX_FREEZE_ROUNDS = 5
/** A killed process is gone at once, unless it hangs in the system. */
const KILLED_MS = 2_500

/**
 * Kills a process and its descendants at once. Children are found by asking the system, so that a shell's
 * jobs in process groups of their own end too. A process that is already gone is no failure.
 */
export function endProcessTree(pid: number): void {
  signalTree(pid, 'SIGKILL')
}

/**
 * Asks a process and its descendants to end, so that they can clear their temporary files away, and kills those that
 * are left after `graceMs`. They have been asked by the time this returns, and are gone when it resolves.
 */
export async function closeProcessTree(
  pid: number,
  graceMs: number,
  signal: 'SIGTERM' | 'SIGHUP' = 'SIGTERM',
): Promise<void> {
  const members = signalTree(pid, signal)
  await Promise.all(members.map((member) => waitForExit(member, graceMs)))
  const stubborn = members.filter(isAlive)
  for (const member of stubborn) endProcessTree(member)
  await Promise.all(stubborn.map((member) => waitForExit(member, KILLED_MS)))
}

/**
 * The same for a program that ends when its input does, which the caller sees to at the same time: Windows knows no
 * other way of asking.
 */
export async function closeWithInput(pid: number, graceMs: number): Promise<void> {
  if (process.platform === 'win32') {
    await waitForExit(pid, graceMs)
    if (!isAlive(pid)) return
  }
  await closeProcessTree(pid, graceMs)
}

/** Signals what is left of the process group that this process leads or has led. False when it is empty, and on Windows. */
export function signalGroup(leader: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.platform !== 'win32' && process.kill(-leader, signal)
  } catch {
    return false
  }
}

/** Answers who was there. Windows knows no asking. */
function signalTree(pid: number, signal: NodeJS.Signals): number[] {
  if (process.platform === 'win32') {
    spawnSync('taskkill', ['/pid', String(pid), '/T', '/F'], { windowsHide: true })
    return [pid]
  }
  // The tree is frozen first: a compiler started between the listing and the kill would live on as an orphan.
  const members = new Set<number>()
  let found = [pid]
  for (let round = 0; round < MAX_FREEZE_ROUNDS && found.length > 0; round++) {
    for (const member of found) members.add(member)
    signalEach(found, 'SIGSTOP')
    found = listDescendants(pid).filter((each) => !members.has(each))
  }
  signalEach(members, signal)
  if (signal !== 'SIGKILL') signalEach(members, 'SIGCONT')
  return [...members]
}

function signalEach(pids: Iterable<number>, signal: NodeJS.Signals): void {
  for (const pid of pids) {
    try {
      process.kill(pid, signal)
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

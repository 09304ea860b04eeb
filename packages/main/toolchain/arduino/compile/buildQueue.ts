/**
 * One piece of work at a time: the user, the agent, the repair and Export share one daemon, and one build folder for each
 * sketch. No entry stays open between two requests of the page, and none begins inside another, so nothing can lock up.
 */
import { anySignal } from '@larkspan/system/anySignal.ts'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'

/** Whose work it is, in the order in which it comes to its turn. */
const OWNERS = ['program', 'user', 'agent', 'unattended'] as const
export type BuildOwner = (typeof OWNERS)[number]

interface EntryOptions {
  owner: BuildOwner
  /** Ends the work for good, also while it waits. */
  signal?: AbortSignal
  /** The next one of the user's ends it, and so does whatever comes before it by its owner. */
  givesWay?: boolean
}

interface Entry extends EntryOptions {
  displaced: AbortController
  turn: PromiseWithResolvers<true>
}

const waiting: Entry[] = []
let running: Entry | undefined
/** What has outlived the last entry. */
let rest: Promise<unknown> = Promise.resolve()

/** Runs the work at its turn; its signal aborts when it is ended. Answers nothing when that happens before its turn. */
export async function inTurn<T>(
  options: EntryOptions,
  work: (ended: AbortSignal) => T | Promise<T>,
): Promise<T | undefined> {
  const entry: Entry = { ...options, displaced: new AbortController(), turn: Promise.withResolvers() }
  const ended = anySignal(options.signal, entry.displaced.signal)
  for (const other of running ? [running, ...waiting] : waiting)
    if (displaces(entry, other)) other.displaced.abort()
  waiting.push(entry)
  letNextIn()
  try {
    const hasItsTurn = await unlessAborted(entry.turn.promise, ended).catch(() => false)
    return hasItsTurn ? await work(ended) : undefined
  } finally {
    if (running === entry) void rest.then(release)
    else waiting.splice(waiting.indexOf(entry), 1)
  }
}

/** For what the running entry leaves behind: the next one waits for it too. */
export function holdQueue(work: Promise<unknown>): void {
  rest = Promise.allSettled([rest, work])
}

function release(): void {
  running = undefined
  letNextIn()
}

function letNextIn(): void {
  if (running) return
  running = waiting.toSorted((a, b) => rankOf(a) - rankOf(b))[0]
  if (!running) return
  waiting.splice(waiting.indexOf(running), 1)
  running.turn.resolve(true)
}

function displaces(entry: Entry, other: Entry): boolean {
  if (!other.givesWay || entry.owner === 'program') return false
  if (entry.owner === 'user' && other.owner === 'user') return !!entry.givesWay
  return other === running && rankOf(entry) < rankOf(other)
}

const rankOf = ({ owner }: Entry) => OWNERS.indexOf(owner)

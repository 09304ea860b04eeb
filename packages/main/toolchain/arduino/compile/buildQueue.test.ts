import { expect, test } from 'vitest'
import { type BuildOwner, holdQueue, inTurn } from './buildQueue.ts'

/** Work that the test ends, as the named entries of one log. */
function playground() {
  const log: string[] = []
  const end: Record<string, () => void> = {}
  const enter = (
    name: string,
    owner: BuildOwner,
    more: { givesWay?: boolean; signal?: AbortSignal } = {},
  ) => {
    const work = (ended: AbortSignal) => {
      log.push(name)
      return new Promise<string>((resolve) => {
        end[name] = () => resolve('done')
        ended.addEventListener('abort', () => resolve('ended'))
      })
    }
    return inTurn({ owner, ...more }, work)
  }
  const begun = (...names: string[]) => expect.poll(() => log).toEqual(names)
  return { enter, end, begun }
}

test("the program's work comes first, then the user's, the agent's, and that of a run that nobody watches", async () => {
  const { enter, end, begun } = playground()
  const order = ['first', 'restart', 'user', 'agent', 'unattended']
  const all = [
    enter('first', 'agent'),
    enter('unattended', 'unattended'),
    enter('agent', 'agent'),
    enter('user', 'user'),
    enter('restart', 'program'),
  ]
  for (const [at, name] of order.entries()) {
    await begun(...order.slice(0, at + 1))
    end[name]!()
  }
  expect(new Set(await Promise.all(all))).toEqual(new Set(['done']))
})

test.each<[running: BuildOwner, givesWay: boolean, next: BuildOwner, nextGivesWay: boolean, ending: string]>([
  ['agent', true, 'user', true, 'ended'],
  ['agent', false, 'user', true, 'done'],
  ['agent', true, 'agent', true, 'done'],
  ['agent', true, 'program', false, 'done'],
  ['unattended', true, 'agent', true, 'ended'],
  ['user', true, 'user', true, 'ended'],
  ['user', true, 'user', false, 'done'],
  ['user', false, 'user', true, 'done'],
])(
  '%s (gives way: %j), then %s (gives way: %j): the first is %s',
  async (owner, givesWay, nextOwner, nextGivesWay, ending) => {
    const { enter, end, begun } = playground()
    const first = enter('first', owner, { givesWay })
    await begun('first')
    const next = enter('next', nextOwner, { givesWay: nextGivesWay })
    end.first!()
    await begun('first', 'next')
    end.next!()
    expect([await first, await next]).toEqual([ending, 'done'])
  },
)

test('a cancel ends an entry that still waits, and the next one waits for what the last has left behind', async () => {
  const { enter, end, begun } = playground()
  const cancel = new AbortController()
  const first = enter('first', 'user')
  const cancelled = enter('cancelled', 'user', { signal: cancel.signal })
  const next = enter('next', 'user')
  cancel.abort()
  expect(await cancelled).toBeUndefined()

  const rest = Promise.withResolvers<void>()
  holdQueue(rest.promise)
  await begun('first')
  end.first!()
  await first
  await begun('first')
  rest.resolve()
  await begun('first', 'next')
  end.next!()
  expect(await next).toBe('done')
})

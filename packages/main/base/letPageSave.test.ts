import type { Shell } from '@larkspan/shell/types.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setDesktop } from './desktop.ts'
import { letPageSave, noteKeepOpen, notePageSaved } from './letPageSave.ts'

const LIMIT_MS = 32_000
let disconnect = () => {}

beforeEach(() => {
  vi.useFakeTimers()
  const onDisconnect = (listener: () => void) => {
    disconnect = listener
    return () => {}
  }
  setDesktop({ page: { isConnected: () => true, send() {}, onDisconnect } } as unknown as Shell)
})
afterEach(() => vi.useRealTimers())

const cases: [
  what: string,
  mustGo: boolean,
  happens: () => void,
  atOnce: boolean | undefined,
  atLimit: boolean | undefined,
][] = [
  ['a page that has saved goes at once', false, notePageSaved, true, true],
  ['a page that dies is not waited for', false, () => disconnect(), true, true],
  ['a silent page goes at the limit', false, () => {}, undefined, true],
  [
    'a page that could not save stays, also past the limit',
    false,
    () => noteKeepOpen('refused'),
    false,
    false,
  ],
  [
    'one that must go keeps its time for the other files',
    true,
    () => noteKeepOpen('refused'),
    undefined,
    true,
  ],
  ['a user who is being asked has all the time', false, () => noteKeepOpen('asking'), undefined, undefined],
]
test.each(cases)('%s', async (_what, mustGo, happens, atOnce, atLimit) => {
  let mayGo: boolean | undefined
  void letPageSave(LIMIT_MS, { mustGo }).then((answer) => (mayGo = answer))
  happens()
  await vi.advanceTimersByTimeAsync(LIMIT_MS - 1)
  expect(mayGo).toBe(atOnce)
  await vi.advanceTimersByTimeAsync(1)
  expect(mayGo).toBe(atLimit)
})

test('a page that dies has not allowed its agent to be stopped', async () => {
  const mayGo = letPageSave(LIMIT_MS, { stopsAgent: true })
  noteKeepOpen('asking')
  disconnect()
  expect(await mayGo).toBe(false)
})

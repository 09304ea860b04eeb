import { expect, test } from 'vitest'
import { readFrames, toFrames } from './wire.ts'

const cases: [what: string, input: unknown][] = [
  ['nothing, null and an absent key stay apart', [undefined, null, { a: undefined }, {}]],
  ['bytes at any depth', { audio: Uint8Array.of(0, 255), more: [Uint8Array.of(), Uint8Array.of(7)] }],
  ['numbers that JSON lacks', [Number.NaN, Number.NEGATIVE_INFINITY]],
  ['a record that looks like a tag', { $: 'undefined', inner: { $: 'bytes', index: 0 } }],
  ['a key named __proto__', JSON.parse('{"__proto__":{"polluted":true}}')],
]
test.each(cases)('%s', (_what, input) => {
  const request = { id: 1, channel: 'some:channel', input }
  const arrived: unknown[] = []
  const read = readFrames((message) => arrived.push(message))
  for (const frame of [...toFrames(request), ...toFrames(request)]) read(frame)
  expect(arrived).toStrictEqual([request, request])
})

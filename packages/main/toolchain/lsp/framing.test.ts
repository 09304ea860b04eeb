import { expect, test } from 'vitest'
import { frame, readFrames } from './framing.ts'

test('messages come out whole, however they are cut and whatever lies between them', () => {
  const stream = Buffer.from(
    `noise${frame('{"result":"项目"}')}${frame('{oops')}Content-Length: x\r\n\r\n${frame('{"id":2}')}`,
  )
  const messages: unknown[] = []
  const feed = readFrames((message) => messages.push(message))
  for (const byte of stream) feed(Buffer.of(byte))
  expect(messages).toEqual([{ result: '项目' }, { id: 2 }])
})

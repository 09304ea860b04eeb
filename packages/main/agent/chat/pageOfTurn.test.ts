import { expect, test, vi } from 'vitest'
import { sendManyToPage, sendToPage } from '../../base/events.ts'
import { pageOfTurn } from './pageOfTurn.ts'

vi.mock('../../base/events.ts')

test('words that come while the page still reads are joined, and stand before what follows them', async () => {
  const sent: unknown[] = []
  const page = Promise.withResolvers<boolean>()
  vi.mocked(sendManyToPage).mockImplementation((_channel, events) => {
    sent.push(...events)
    return page.promise
  })
  vi.mocked(sendToPage).mockImplementation((_channel, ...event) => void sent.push(...event))
  const scope = { workspacePath: '/w', projectPath: '', fqbn: '', port: '' }
  const turn = pageOfTurn('turn', 'chat', scope, new AbortController().signal)
  const say = (text: string) => turn.onChunk({ content: text, done: false })

  for (let n = 0; n < 10_000; n++) say('a')
  turn.onChunk({ content: '', reasoning: 'b', done: false })
  turn.event.sender?.send('ai:toolStep', { id: 'step', tool: 'read_file', status: 'running', args: {} })
  say('c')
  turn.sayTheRest()
  expect(sent).toMatchObject([
    { content: 'a', turnId: 'turn' },
    { content: 'a'.repeat(9999) },
    { reasoning: 'b' },
    { id: 'step' },
    { content: 'c' },
  ])
})

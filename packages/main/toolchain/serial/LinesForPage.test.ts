import { expect, test, vi } from 'vitest'
import { sendManyToPage } from '../../base/events.ts'
import { LinesForPage } from './LinesForPage.ts'

vi.mock('../../base/events.ts')

test('a page that falls behind gets the newest lines, whole and in order, and how many it has missed', async () => {
  const page = Promise.withResolvers<boolean>()
  const sent = vi.mocked(sendManyToPage).mockReturnValueOnce(page.promise).mock.calls
  const lines = new LinesForPage()
  for (let n = 0; n <= 5007; n++) lines.add(String(n))
  expect(sent).toMatchObject([['monitor:onData', [{ data: '0\n' }]]])

  page.resolve(true)
  await vi.waitFor(() => expect(sent).toHaveLength(2))
  expect(sent[1]![1]).toHaveLength(5000)
  expect(sent[1]![1].slice(0, 2)).toMatchObject([{ data: '8\n', leftOut: 7 }, { data: '9\n' }])
  expect(sent[1]![1].at(-1)).toMatchObject({ data: '5007\n' })
})

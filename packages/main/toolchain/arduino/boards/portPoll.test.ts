import type { Shell } from '@larkspan/shell/types.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startVirtualBoard } from '../../../../../tools/virtual-board/startVirtualBoard.ts'
import { setDesktop } from '../../../base/desktop.ts'
import { startPortPoll, stopPortPoll } from './portPoll.ts'

test('the page is told of a board that is there, pulled out and plugged in again', async () => {
  const board = await startVirtualBoard()
  onTestFinished(board.stop)
  vi.stubEnv('PATH', board.env.PATH)
  const send = vi.fn()
  setDesktop({ page: { send } } as unknown as Shell)
  startPortPoll()
  onTestFinished(stopPortPoll)
  const told = (times: number) => vi.waitUntil(() => send.mock.calls.length === times, { timeout: 20_000 })

  await told(1)
  await board.unplug()
  await told(2)
  await board.plugIn()
  await told(3)
  expect(send).toHaveBeenLastCalledWith('board:listChanged')
})

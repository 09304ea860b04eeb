import { expect, test } from 'vitest'
import { SaveReceiver, SaveSender } from './changedMessages.ts'

const [a, b, c, d, grown] = ['a', 'b', 'c', 'd', 'b, longer'].map((content) => ({ content }))
let saves = 0

function page(core: SaveReceiver<unknown>) {
  const sender = new SaveSender<unknown>()
  const take = (chat: unknown[]) => sender.take(chat, `save ${++saves}`)
  const save = (chat: unknown[]) => {
    const { messages, part } = take(chat)
    return { arrived: core.put(messages, part), sent: messages.length }
  }
  return { sender, take, save }
}

test('the core process gets the whole chat, whatever has happened to it, and is sent only what is new', () => {
  const { save } = page(new SaveReceiver())
  const steps: [chat: unknown[], sent: number][] = [
    [[a, b], 2],
    [[a, grown], 1],
    [[a, grown, c, d], 2],
    [[a, grown, c, d], 0],
    [[a, b], 1],
    [[a], 0],
    [[a, grown, c, d], 3],
    [[grown, c, d], 3],
    [[], 0],
    [[c], 1],
  ]
  for (const [chat, sent] of steps) expect(save(chat)).toEqual({ arrived: chat, sent })
})

test('a save is refused when the one before it was lost or another page has saved since, and then sent whole', () => {
  const core = new SaveReceiver()
  const [one, other] = [page(core), page(core)]
  one.save([a, b])
  one.take([a, grown])
  expect(() => one.save([a, grown, c])).toThrow()
  one.sender.forget()
  expect(one.save([a, grown, c]).arrived).toEqual([a, grown, c])
  expect(other.save([a, d]).arrived).toEqual([a, d])
  expect(() => one.save([a, grown, c, d])).toThrow()
})

import { expect, test } from 'vitest'
import type { Command } from './Command.ts'
import { matchCommands } from './matchCommands.ts'

const commands = [
  ['Set a value', ''],
  ['Keep', 'save 保存'],
  ['Save', ''],
  ['Other', ''],
].map(([title = '', keywords]): Command => ({ id: 'file.any', title: () => title, keywords, run() {} }))

const permissive: Command = {
  id: 'ai.any',
  title: () => 'Set a value unasked',
  needsOnePiece: true,
  run() {},
}

test.each([
  ['  ', ['Set a value', 'Keep', 'Save', 'Other', 'Set a value unasked']],
  [' SAVE', ['Save', 'Keep', 'Set a value']],
  ['保存', ['Keep']],
  ['value u', ['Set a value unasked']],
  ['evas', []],
])('%j lists beginnings, then whole pieces, then scattered letters', (query, titles) => {
  expect(matchCommands([...commands, permissive], query, () => '').map(({ title }) => title)).toEqual(titles)
})

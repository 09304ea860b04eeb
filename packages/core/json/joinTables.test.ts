import { expect, test } from 'vitest'
import { joinTables } from './joinTables.ts'

test('a channel that is answered twice, or a text that stands twice, is refused', () => {
  expect(joinTables({ a: 1 }, { constructor: 2 })).toEqual({ a: 1, constructor: 2 })
  expect(() => joinTables({ 'project:save': 1 }, { b: 2 }, { 'project:save': 3 })).toThrow('"project:save"')
})

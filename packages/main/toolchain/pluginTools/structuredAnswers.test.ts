/*
 * Feeds raw text, as a plugin could print it, to the two parsers of device panel answers and
 * compares what they make of it. Items are checked in a table of accepted forms, options in a
 * single test.
 */
import { expect, test } from 'vitest'
import { parseStructuredItems, parseStructuredOptions } from './structuredAnswers.ts'

/**
 * In the first case blank lines and outer spaces vanish, also the `\r`, while the space inside
 * `COM 4` stays.
 */
const cases: [what: string, text: string, items: [value: string, label: string][]][] = [
  [
    'lines',
    ' COM3\r\n\nCOM 4 \n',
    [
      ['COM3', 'COM3'],
      ['COM 4', 'COM 4'],
    ],
  ],
  [
    'a list',
    '[{"value":"a","label":"A"},{"value":1},"b"]',
    [
      ['a', 'A'],
      ['1', '1'],
      ['b', 'b'],
    ],
  ],
  ['a record with items', '{"items":["a"]}', [['a', 'a']]],
  ['an empty list', '[]', []],
  ['no output', '', []],
]
for (const [what, text, items] of cases) {
  test(`a selector's items from ${what}`, () =>
    expect(parseStructuredItems(text)).toEqual(items.map(([value, label]) => ({ value, label }))))
}

test('an option has the value that was stored, else the selected one', () => {
  const cpu = { name: 'cpu', label: 'Processor', values: ['new', 'old'], selected: 'new' }
  // The second option has both `value` and `selected`, and the stored `old` must win over `new`.
  // The third has only an `id`, which also serves as its name and title; without `values` it
  // becomes a text field.
  const configOptions = [cpu, { ...cpu, value: 'old' }, { id: 'note' }]
  expect(parseStructuredOptions(JSON.stringify({ configOptions }))).toMatchObject([
    { id: 'cpu', title: 'Processor', type: 'select', value: 'new' },
    { value: 'old' },
    { name: 'note', title: 'note', type: 'text', value: undefined },
  ])
  // Unlike items, options are not read from plain lines.
  expect(parseStructuredOptions('No board selected.')).toEqual([])
})

import { expect, test } from 'vitest'
import { Plot } from './Plot.ts'

function plotOf(...lines: string[]): Plot {
  const plot = new Plot()
  for (const line of lines) plot.addLine(line)
  return plot
}

test.each([
  [
    ['1, 2.5\t-3\r\n', '4'],
    [[1, 4], [2.5], [-3]],
  ],
  [
    ['temp=21.5', '\r\n', 'Infinity nan', '21.5 C 0x10'],
    [[21.5], [16]],
  ],
  [[',5'], [[0], [5]]],
])('the lines %j', (lines, series) => expect(plotOf(...lines).series).toEqual(series))

test('lines without a number are told from no lines, until one has a number', () => {
  const contents = [[], ['', '\r\n'], ['brightness:128'], ['brightness:128', '128']]
  expect(contents.map((lines) => plotOf(...lines).content)).toEqual([
    'nothing',
    'nothing',
    'words',
    'numbers',
  ])
})

test('a line without an end adds no more than a few dozen series, and the plot says so until lines end again', () => {
  const plot = plotOf('1', '7 '.repeat(10_000))
  expect([plot.series.length, plot.content]).toEqual([32, 'cut'])
  plot.addLine('2')
  expect(plot.content).toBe('numbers')
})

test('the range follows the newest 500 values', () => {
  expect(plotOf('7').range).toEqual({ yCenter: 7, halfRange: 1 })
  expect(plotOf('1000', ...Array(499).fill('0'), '10').range).toEqual({ yCenter: 5, halfRange: 5 })
})

test('zooming keeps the value under the pointer in place, until the range is reset', () => {
  const plot = plotOf('0', '100')
  plot.zoom(0.5, 0)
  plot.addLine('200')
  expect(plot.range).toEqual({ yCenter: 75, halfRange: 25 })
  plot.resetRange()
  expect(plot.range).toEqual({ yCenter: 100, halfRange: 100 })
})

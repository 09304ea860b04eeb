/** Measures the files of `tests/bench` one after another, those named on the command line or all, and prints one table. */
import { readdirSync } from 'node:fs'
import type { Figure } from './figures.ts'

const folder = new URL('../bench/', import.meta.url)
const wanted = process.argv.slice(2)
const rows = [['', 'figure', 'floor', 'ratio', 'limit', '', '']]

for (const file of readdirSync(folder)) {
  if (!file.endsWith('.ts') || (wanted.length > 0 && !wanted.some((name) => file.includes(name)))) continue
  console.log(`Measuring ${file}…`)
  try {
    const { measure }: { measure(): Promise<Figure[]> } = await import(new URL(file, folder).href)
    rows.push(...(await measure()).map(toRow))
  } catch (error) {
    console.error(error)
    rows.push([`${file} could not be measured`])
    process.exitCode = 1
  }
}

const widthOf = (column: number) => Math.max(...rows.map((row) => row[column]?.length ?? 0))
const isNumeric = (column: number) => column >= 1 && column <= 4
for (const row of rows) {
  const cells = row.map((cell, column) => cell[isNumeric(column) ? 'padStart' : 'padEnd'](widthOf(column)))
  console.log(cells.join('  ').trimEnd())
}

function toRow({ what, value, unit = 'ms', floor, limit }: Figure): string[] {
  const amount = (number?: number) =>
    number === undefined
      ? ''
      : `${number >= 100 ? Math.round(number) : Number(number.toPrecision(2))} ${unit}`
  return [
    what,
    amount(value),
    amount(floor?.value),
    floor ? `${(value / floor.value).toFixed(2)}×` : '',
    amount(limit),
    limit !== undefined && value > limit ? 'OVER' : '',
    floor ? `floor: ${floor.what}` : '',
  ]
}

/**
 * The monitor's rate for each project: what the user has chosen, which stays on this machine in the page's storage, or else
 * what the sketch speaks at. At any other, a board's lines cannot be read.
 */
import { fieldsOf, parseJson } from '@larkspan/core/json/jsonFields.ts'

const STORAGE_KEY = 'pelorand.baudRates'
export const BAUD_RATES = [300, 1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200, 230400, 460800, 921600]
export const DEFAULT_BAUD_RATE = 115200
/** Not in a comment. */
const SERIAL_BEGIN = /^[^/\n]*\bSerial\.begin\(\s*(\d+)/m

let rates: Record<string, unknown> | undefined
const sketchRates = new Map<string, number | undefined>()

export const baudRateOf = (projectPath = ''): number => knownRateOf(projectPath) || DEFAULT_BAUD_RATE

export const knownRateOf = (projectPath = ''): number | undefined =>
  Number(load()[projectPath]) || sketchRates.get(projectPath)

export function noteSketch(projectPath: string, text: string): void {
  const rate = Number(SERIAL_BEGIN.exec(text)?.[1])
  sketchRates.set(projectPath, BAUD_RATES.includes(rate) ? rate : undefined)
}

export function keepBaudRate(projectPath = '', baudRate: number): void {
  rates = { ...load(), [projectPath]: baudRate }
  try {
    window.localStorage.setItem(STORAGE_KEY, JSON.stringify(rates))
  } catch {
    // Storage is full or switched off: the choice still holds for this run.
  }
}

function load(): Record<string, unknown> {
  try {
    rates ??= fieldsOf(parseJson(window.localStorage.getItem(STORAGE_KEY) ?? ''))
  } catch {
    rates = {}
  }
  return rates
}

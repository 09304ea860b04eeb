/** The rates that the user has chosen for the monitor, by project. They stay on this machine, in the page's storage. */
import { fieldsOf, parseJson } from '@larkspan/core/json/jsonFields.ts'

const STORAGE_KEY = 'pelorand.baudRates'
export const DEFAULT_BAUD_RATE = 115200

let rates: Record<string, unknown> | undefined

export const baudRateOf = (projectPath = ''): number => Number(load()[projectPath]) || DEFAULT_BAUD_RATE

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

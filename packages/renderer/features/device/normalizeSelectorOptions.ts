import { isRecord } from '@larkspan/core/json/isRecord.ts'
import type { DeviceItem } from '@larkspan/core/types/build.ts'

/** The entries of an option's dropdown, from the plain texts or the records that a plugin lists. */
export function normalizeSelectorOptions(values: unknown[] = []): DeviceItem[] {
  return values.map(choiceOf).filter(({ value, label }) => value || label)
}

function choiceOf(entry: unknown): DeviceItem {
  const fields = isRecord(entry) ? entry : { value: entry }
  const value = String(fields.name ?? fields.value ?? '')
  return { value, label: String(fields.label ?? value) }
}

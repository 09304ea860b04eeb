/** Reads the answers of a device panel's bindings, which plugins give in several forms. */

import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { listIn, parseJson } from '@larkspan/core/json/jsonFields.ts'
import type { DeviceItem, DeviceOption } from '@larkspan/core/types/build.ts'
import { textArg } from '../../base/tools/toolContext.ts'

/** A JSON list, bare or under `items`, of records with a `value` or of plain values; else one item for each line. */
export function parseStructuredItems(text: string): DeviceItem[] {
  const document = parseJson(text)
  const list = isRecord(document) ? document.items : document
  const entries: unknown[] = Array.isArray(list) ? list : (text.match(/\S(?:.*\S)?/g) ?? [])
  return entries.map((entry) =>
    isRecord(entry) && 'value' in entry
      ? { ...entry, value: textArg(entry.value), label: textArg(entry.label ?? entry.value) }
      : { value: textArg(entry), label: textArg(entry) },
  )
}

/** A JSON list of options, bare or under `configOptions`; anything else holds none. */
export function parseStructuredOptions(text: string): DeviceOption[] {
  return listIn(parseJson(text), 'configOptions')
    .filter(isRecord)
    .map(({ id, name, title, label, type, values, selected, value = selected }) => ({
      id: textArg(id ?? name),
      name: textArg(name ?? id),
      title: textArg(title ?? label ?? name ?? id),
      type: textArg(type ?? (Array.isArray(values) ? 'select' : 'text')),
      values: Array.isArray(values) ? values : undefined,
      value: value === undefined ? undefined : textArg(value),
    }))
}

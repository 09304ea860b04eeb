/** A message as tools see it, and looking into one that is JSON. */
import { isUtf8 } from 'node:buffer'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'

export interface MqttMessage {
  topic: string
  value: string
  /** When it arrived. */
  ts: number
}

export const decodePayload = (bytes: Buffer): string =>
  isUtf8(bytes) ? bytes.toString() : `0x${bytes.toString('hex')}`

/** What stands at a dotted path of a JSON text, as text; a number in the path is an index of a list. */
export function textAtPath(json: string, path: string): string | undefined {
  let value = parseJson(json)
  for (const key of path.split('.')) {
    if (!value || typeof value !== 'object' || !Object.hasOwn(value, key)) return undefined
    value = Reflect.get(value, key)
  }
  return typeof value === 'string' ? value : JSON.stringify(value)
}

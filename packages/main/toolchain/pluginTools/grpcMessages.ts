/** From a tool's arguments to a gRPC request, and from a reply to text. */
import { fieldsOf, listOf } from '@larkspan/core/json/jsonFields.ts'
import type { GrpcBlock } from '@larkspan/core/types/plugin.ts'
import type { Method } from '@larkspan/grpc/callMethod.ts'
import { type ToolArgs, textArg } from '../../base/tools/toolContext.ts'

/** An argument that the request has no field for is dropped. */
export function buildGrpcRequest({ requestType }: Method, { argMap }: GrpcBlock, args: ToolArgs): object {
  const fields = listOf(fieldsOf(requestType.type).field).map(fieldsOf)
  const renamed = new Map(Object.entries(argMap ?? {}))
  const entries = Object.entries(args).flatMap(([argument, value]) => {
    const name = renamed.get(argument) ?? camelToSnake(argument)
    const type = fields.find((field) => field.name === name)?.type
    if (!type || value === undefined || value === null) return []
    return [[name, coerceValue(value, String(type))]]
  })
  return Object.fromEntries(entries)
}

/** One field of the reply; else its bytes, which are usually a program's output; else all of it as JSON. */
export function replyText(reply: object, field?: string): string {
  if (field) {
    const value = fieldsOf(reply)[field]
    return value && typeof value === 'object' && !Buffer.isBuffer(value)
      ? JSON.stringify(value)
      : textArg(value)
  }
  const lines = Object.entries(reply)
    .flatMap(([name, value]): [string, unknown][] =>
      Buffer.isBuffer(value) ? [[name, value]] : Object.entries(fieldsOf(value)),
    )
    .filter(([, value]) => Buffer.isBuffer(value))
    .map(([name, bytes]) => `${name}: ${bytes}`)
  return lines.join('\n') || JSON.stringify(reply)
}

/** Models give numbers and flags as texts. */
function coerceValue(value: unknown, type: string): unknown {
  if (Array.isArray(value)) return value.map((entry) => coerceValue(entry, type))
  if (type === 'TYPE_BYTES') return Buffer.from(String(value))
  if (type === 'TYPE_BOOL') return ['true', '1'].includes(String(value))
  // A number could not hold all its digits.
  if (type.endsWith('INT64') && /^-?\d+$/.test(String(value))) return String(value)
  if (/INT\d+$|DOUBLE|FLOAT/.test(type)) return Number.isFinite(Number(value)) ? Number(value) : 0
  return value
}

const camelToSnake = (name: string) => name.replace(/\B[A-Z]/g, '_$&').toLowerCase()

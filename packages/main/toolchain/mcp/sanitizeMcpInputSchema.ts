import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { type Fields, fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'

/** A server's JSON Schema, cut down to what every model service accepts. */
export function sanitizeMcpInputSchema(schema: unknown): Fields {
  if (!isRecord(schema)) return { type: 'object', properties: {} }
  const kept: Fields = {}
  const type = typeOf(schema) || firstText(...listOf(schema.anyOf).map(fieldsOf).map(typeOf))
  if (type) kept.type = type
  for (const key of ['description', 'format']) if (typeof schema[key] === 'string') kept[key] = schema[key]
  if (Array.isArray(schema.enum)) kept.enum = schema.enum

  const properties = Object.entries(fieldsOf(schema.properties)).filter(([, inner]) => isRecord(inner))
  if (isRecord(schema.properties)) {
    kept.properties = Object.fromEntries(
      properties.map(([name, inner]) => [name, sanitizeMcpInputSchema(inner)]),
    )
  }
  if (Array.isArray(schema.required)) {
    kept.required = schema.required.filter((required) => properties.some(([name]) => name === required))
  }
  if (schema.items && typeof schema.items === 'object')
    kept.items = sanitizeMcpInputSchema(fieldsOf(schema.items))
  return kept.type || kept.properties || kept.items || kept.enum ? kept : { ...kept, type: 'object' }
}

/** A value that may be null is written as a list of types, or as one of two schemas; the other one is meant. */
function typeOf({ type }: Fields): string {
  return firstText(...[type].flat().filter((name) => name !== 'null'))
}

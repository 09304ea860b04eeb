import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { type Fields, fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'

/** What refers to itself many times over would fill the memory. */
const MAX_REFERENCES = 300

/** A server's JSON Schema, cut down to what every model service accepts. */
export function sanitizeMcpInputSchema(schema: unknown): Fields {
  if (!isRecord(schema)) return { type: 'object', properties: {} }
  let referencesLeft = MAX_REFERENCES

  /** `trail` holds the references that led here: a shape that comes back to itself ends as a plain object. */
  function reduce(part: Fields, trail: string[]): Fields {
    const reference = firstText(part.$ref)
    if (reference) {
      const isOpen = !trail.includes(reference) && referencesLeft-- > 0
      const shape = isOpen ? reduce(find(schema, reference), [...trail, reference]) : { type: 'object' }
      return describedBy(part, shape)
    }
    const isShaped = typeOf(part) || part.properties || part.items || part.enum
    const chosen = isShaped ? undefined : alternativesOf(part).find(({ type }) => type !== 'null')
    if (chosen) return describedBy(part, reduce(chosen, trail))

    const kept: Fields = {}
    const type = typeOf(part)
    if (type) kept.type = type
    for (const key of ['description', 'format']) if (typeof part[key] === 'string') kept[key] = part[key]
    if (Array.isArray(part.enum)) kept.enum = part.enum

    const properties = Object.entries(fieldsOf(part.properties)).filter(([, inner]) => isRecord(inner))
    if (isRecord(part.properties)) {
      kept.properties = Object.fromEntries(
        properties.map(([name, inner]) => [name, reduce(fieldsOf(inner), trail)]),
      )
    }
    if (Array.isArray(part.required)) {
      kept.required = part.required.filter((required) => properties.some(([name]) => name === required))
    }
    if (part.items && typeof part.items === 'object') kept.items = reduce(fieldsOf(part.items), trail)
    return kept.type || kept.properties || kept.items || kept.enum ? kept : { ...kept, type: 'object' }
  }
  return reduce(schema, [])
}

/** What a place says of itself goes before what the shape that it uses says. */
const describedBy = ({ description }: Fields, shape: Fields): Fields => ({
  ...shape,
  ...(typeof description === 'string' && { description }),
})

const alternativesOf = ({ anyOf, oneOf, allOf }: Fields): Fields[] =>
  listOf(anyOf ?? oneOf ?? allOf).filter(isRecord)

/** The part of a schema that `#/$defs/page` and the like name. */
function find(schema: unknown, reference: string): Fields {
  const path = reference.replace(/^#\/?/, '').split('/').filter(Boolean)
  const names = path.map((name) => name.replaceAll('~1', '/').replaceAll('~0', '~'))
  return fieldsOf(names.reduce<unknown>((part, name) => fieldsOf(part)[name], schema))
}

/** A value that may be null is written as a list of types, or as one of two schemas; the other one is meant. */
function typeOf({ type }: Fields): string {
  return firstText(...[type].flat().filter((name) => name !== 'null'))
}

/** A part's attributes, which the file holds as texts: their defaults, and the values that its drawing gets. */
import { asNumber } from '../json/coerce.ts'
import { type AttributeDef, findCatalogEntry } from './partCatalog.ts'

type Attributes = Record<string, string>

export const defaultAttrsFor = (type: string): Attributes =>
  Object.fromEntries(findCatalogEntry(type)?.attrs.map((attr) => [attr.key, attr.default]) ?? [])

export const withDefaultAttrs = (type: string, attrs?: Attributes): Attributes => ({
  ...defaultAttrsFor(type),
  ...attrs,
})

export function coerceAttribute(attr: AttributeDef, value: string): string | number | boolean {
  if (attr.type === 'boolean') return ['1', 'true', 'yes', 'on'].includes(value.trim().toLowerCase())
  if (attr.type !== 'number') return value
  const { min = -Infinity, max = Infinity } = attr
  return Math.min(max, Math.max(min, asNumber(value, asNumber(attr.default))))
}

/** Without what only the simulation reads. Keys that the catalogue does not list pass as they are. */
export function elementPropsFor(
  type: string,
  attrs: Attributes = {},
): Record<string, string | number | boolean> {
  const props: Record<string, string | number | boolean> = { ...attrs }
  for (const attr of findCatalogEntry(type)?.attrs ?? []) {
    if (attr.target === 'behavior') delete props[attr.key]
    else props[attr.key] = coerceAttribute(attr, attrs[attr.key] ?? attr.default)
  }
  return props
}

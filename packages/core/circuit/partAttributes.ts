/** A part's attributes, which the file holds as texts: their defaults, and the values that its drawing gets. */
import { asNumber } from '../json/coerce.ts'
import type { DiagramPart } from './diagram.ts'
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

/** What must be known of a part to buy or solder it; what a sensor reads in the simulation is none of it. */
const VALUES: Record<string, string[]> = {
  'wokwi-resistor': ['value'],
  'wokwi-led': ['color'],
  'wokwi-rgb-led': ['common'],
  'wokwi-7segment': ['digits', 'common', 'color'],
  'wokwi-lcd1602': ['i2cAddress'],
  'wokwi-ssd1306': ['i2cAddress'],
}

/** Such as "220Ω"; empty for a part without any. */
export function partValue({ type, attrs }: DiagramPart): string {
  const given = withDefaultAttrs(type, attrs)
  const values = (VALUES[type.toLowerCase()] ?? (findCatalogEntry(type) ? [] : ['value'])).map((key) => {
    const value = given[key]?.trim() ?? ''
    if (type === 'wokwi-resistor') return `${value.replace(/\s*(Ω|ohms?)$/i, '')}Ω`
    return key === 'common' ? `common ${value}` : value
  })
  return values.filter(Boolean).join(', ')
}

/** A product's hardware: the bill of materials of `bom.json` and the limits of `constraints.json`. Neither parser fails. */
import { asNumber, asText } from '../json/coerce.ts'
import { isRecord } from '../json/isRecord.ts'
import { type Fields, fieldsOf, firstText, listOf, parseJson } from '../json/jsonFields.ts'

export interface BomItem {
  role?: string
  part: string
  /** "pending", which is also what its absence means, or "confirmed". */
  status?: string
  /** As stored; the program writes `type` and `url`. */
  source: Fields | null
  qty: number
}

export interface ProductConstraints {
  power: { supply?: string; budgetMa?: number; batteryMah?: number }
  pins: { pin?: string | number; use?: string; conflict: boolean }[]
  buses: { kind?: string; addr?: string; devices: string[] }[]
}

export function parseBom(json = ''): BomItem[] {
  return recordsOf(fieldsOf(parseJson(json)).items)
    .map(({ role, part, status, source, qty }) => ({
      role: ifText(role),
      part: firstText(part).trim(),
      status: ifText(status),
      source: isRecord(source) ? source : null,
      qty: ifPositive(qty) ?? 1,
    }))
    .filter(({ part }) => part)
}

export function parseConstraints(json = ''): ProductConstraints {
  const { power, pins, buses } = fieldsOf(parseJson(json))
  const { supply, budgetMa, batteryMah } = fieldsOf(power)
  return {
    power: { supply: ifText(supply), budgetMa: ifPositive(budgetMa), batteryMah: ifPositive(batteryMah) },
    pins: recordsOf(pins).map(({ pin, use, conflict }) => ({
      pin: typeof pin === 'number' ? pin : ifText(pin),
      use: ifText(use),
      conflict: conflict === true,
    })),
    buses: recordsOf(buses).map(({ kind, addr, devices }) => ({
      kind: ifText(kind),
      addr: ifText(addr),
      devices: listOf(devices).map(asText),
    })),
  }
}

/** Where the part is documented; empty without a source. */
export const sourceUrlOf = ({ source }: Pick<BomItem, 'source'>): string => firstText(source?.url)

/** A part without a source counts as not chosen. */
export const unsourcedParts = (items: BomItem[]): string[] =>
  items.filter((item) => !sourceUrlOf(item)).map(({ part }) => part)

export const isBomConfirmed = (items: BomItem[]): boolean =>
  items.every(({ status }) => status === 'confirmed')

export const partWithQuantity = ({ part, qty }: BomItem): string => (qty > 1 ? `${part} ×${qty}` : part)

const recordsOf = (value: unknown) => listOf(value).filter(isRecord)
const ifText = (value: unknown) => (typeof value === 'string' ? value : undefined)
const ifPositive = (value: unknown) => (asNumber(value) > 0 ? asNumber(value) : undefined)

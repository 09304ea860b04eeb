/** What a part's model is given, and how it reads its attributes. No attribute can make a model fail. */
import type { CircuitPart } from '@larkspan/core/circuit/CircuitPart.ts'
import type { IsPressed } from '@larkspan/core/circuit/currentPaths.ts'
import { findCatalogEntry } from '@larkspan/core/circuit/partCatalog.ts'
import { asNumber } from '@larkspan/core/json/coerce.ts'
import type { DeviceScheduler } from '../DeviceScheduler.ts'
import type { I2cBus } from '../I2cBus.ts'
import type { PartInput, PartState } from '../messages.ts'
import type { PinMonitor } from '../PinMonitor.ts'

export const ADC_FULL_SCALE = 1023

export interface ModelContext {
  part: CircuitPart
  pin: PinMonitor
  scheduler: DeviceScheduler
  i2c: I2cBus
  /** What `analogRead` is to give, and `digitalRead` from the half on. */
  setAnalog(boardPin: string, value: number): void
  /** Whether the user holds that button down. */
  isPressed: IsPressed
  publish(state: PartState): void
}

export type OnInput = (input: PartInput) => void

/** Sets a part to work on a new board. One that the user can operate answers how. */
export type PartModel = (context: ModelContext) => OnInput | undefined

const definitionOf = ({ type }: CircuitPart, key: string) =>
  findCatalogEntry(type)!.attrs.find((attr) => attr.key === key)!

/** The attribute as a number in the catalogue's range; the default when it is blank or no number. */
export function numberAttr(part: CircuitPart, key: string): number {
  const fallback = Number(definitionOf(part, key).default)
  return inRangeOf(part, key, asNumber(part.attrs[key]?.trim() || undefined, fallback))
}

export function inRangeOf(part: CircuitPart, key: string, value: number): number {
  const { min = -Infinity, max = Infinity } = definitionOf(part, key)
  return Math.min(max, Math.max(min, value))
}

export function i2cAddressOf(part: CircuitPart): number {
  const address = Math.round(numberAttr(part, 'i2cAddress'))
  return address >= 0 && address <= 127 ? address : Number(definitionOf(part, 'i2cAddress').default)
}

export const isCommonCathode = ({ attrs }: CircuitPart): boolean => attrs.common?.toLowerCase() === 'cathode'

/** The level that one of the part's pins is held at, by a rail or a board pin. Nothing when it hangs in the air. */
export function levelAt({ part, pin }: ModelContext, name: string): boolean | undefined {
  const { power, ground, boardPin } = part.pins[name]!
  if (!boardPin) return power || ground ? power : undefined
  const strength = pin.strength(boardPin)
  return Math.abs(strength) === 1 ? strength > 0 : undefined
}

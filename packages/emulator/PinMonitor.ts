/** The level of each board pin, as the firmware and the parts see it, and its edges. */
import { BOARD_PIN_DEFS } from '@larkspan/core/circuit/boardPins.ts'
import type { AVRIOPort, CPU } from 'avr8js'
import type { Chip } from './Chip.ts'

/** `byChip`: the pin is an output. No record is made for an edge, since there can be millions in a second. */
export type EdgeListener = (isHigh: boolean, byChip: boolean) => void

/** Some 0.1 mA, where an output gives an LED 15. */
const PULL_UP_STRENGTH = 1 / 150

/** Pins are named as `BOARD_PIN_DEFS` names them. */
export class PinMonitor {
  readonly #pins = new Map<string, { port: Port; bit: number }>()
  /** By part. */
  readonly #unheld = new Map<string, string>()

  constructor({ cpu, ports }: Chip) {
    const watched = {
      B: new Port(ports.B, cpu),
      C: new Port(ports.C, cpu),
      D: new Port(ports.D, cpu),
    }
    for (const { name, port, bit } of BOARD_PIN_DEFS) this.#pins.set(name, { port: watched[port], bit })
  }

  level(pin: string): boolean {
    const { port, bit } = this.#pins.get(pin)!
    return (port.levels & (1 << bit)) !== 0
  }

  onEdge(pin: string, listener: EdgeListener): void {
    const { port, bit } = this.#pins.get(pin)!
    port.listeners[bit]!.push(listener)
  }

  /**
   * What the pin can do for a light: 1 when it is held high, -1 when it is held low, and next to nothing when only the
   * chip's pull-up lifts it. An open input reads low and is 0.
   */
  strength(pin: string): number {
    const { port, bit } = this.#pins.get(pin)!
    const isHigh = (port.levels & (1 << bit)) !== 0
    if (port.held & (1 << bit)) return isHigh ? 1 : -1
    return isHigh ? PULL_UP_STRENGTH : 0
  }

  onStrength(pin: string, listener: () => void): void {
    const { port, bit } = this.#pins.get(pin)!
    port.strengthListeners[bit]!.push(listener)
  }

  /** Holds an input from outside; of several drivers a low one wins. An output keeps the firmware's level. */
  drive(pin: string, isHigh: boolean, driver: string): void {
    const { port, bit } = this.#pins.get(pin)!
    port.drivers[bit]!.set(driver, isHigh)
    port.followDrivers(bit)
  }

  /** The chip's pull-up does not lift that pin. Whatever drives it high does. */
  pullDown(pin: string): void {
    const { port, bit } = this.#pins.get(pin)!
    port.pulledDown |= 1 << bit
  }

  /** Nothing on the board holds that pin while the part is idle. */
  leaveOpen(pin: string, part: string): void {
    this.#unheld.set(part, pin)
  }

  /** The parts whose open pin the firmware does not hold either, but heeds: what it learns there is chance. */
  get openParts(): string[] {
    return this.#heededParts(({ heldByChip }) => ~heldByChip)
  }

  /** The parts whose open pin the firmware holds high with the chip's pull-up, and heeds. */
  get liftedParts(): string[] {
    return this.#heededParts(({ heldByChip, outputs }) => heldByChip & ~outputs)
  }

  #heededParts(among: (port: Port) => number): string[] {
    return [...this.#unheld].flatMap(([part, pin]) => {
      const { port, bit } = this.#pins.get(pin)!
      return among(port) & (1 << bit) && port.isHeeded(bit) ? part : []
    })
  }

  /** Tells each time that the firmware reads that input, and none beside it. */
  onReading(pin: string, listener: () => void): void {
    const { port, bit } = this.#pins.get(pin)!
    port.readingListeners[1 << bit] = listener
  }

  /** The firmware measures there. */
  noteReading(pin: string): void {
    const { port, bit } = this.#pins.get(pin)!
    port.noteReading(1 << bit)
  }

  /** The firmware has read it as an input, or lets it interrupt it. */
  isHeeded(pin: string): boolean {
    const { port, bit } = this.#pins.get(pin)!
    return port.isHeeded(bit)
  }

  isOutput(pin: string): boolean {
    const { port, bit } = this.#pins.get(pin)!
    return (port.outputs & (1 << bit)) !== 0
  }

  /** It is an output at that level. */
  isHeldByChip(pin: string, isHigh: boolean): boolean {
    return this.isOutput(pin) && this.level(pin) === isHigh
  }

  /** The firmware has never made an output of it. */
  isUnused(pin: string): boolean {
    const { port, bit } = this.#pins.get(pin)!
    return (port.used & (1 << bit)) === 0
  }

  release(pin: string, driver: string): void {
    const { port, bit } = this.#pins.get(pin)!
    port.drivers[bit]!.delete(driver)
    port.followDrivers(bit)
  }
}

/** Eight pins; each number holds a bit for each. */
class Port {
  readonly listeners = Array.from({ length: 8 }, (): EdgeListener[] => [])
  readonly strengthListeners = Array.from({ length: 8 }, (): (() => void)[] => [])
  readonly drivers = Array.from({ length: 8 }, () => new Map<string, boolean>())
  /** By the bits that are read. */
  readonly readingListeners: (() => void)[] = []
  levels = 0
  /** By an output or from outside. */
  held = 0
  /** They are outputs, or have been. */
  used = 0
  /** The firmware has read them as inputs. */
  read = 0
  /** By a resistor that is stronger than the chip's pull-up. */
  pulledDown = 0
  readonly #port: AVRIOPort
  readonly #memory: Uint8Array
  /** An output's level, which a timer may have set, or an input's pull-up. */
  #fromChip = 0
  /** They have a pull-up, or had one and have not been read without it: a reset ends it for a moment. */
  #pulledUp = 0
  #heldHigh = 0
  #heldLow = 0
  #toldToChip = 0

  constructor(port: AVRIOPort, cpu: CPU) {
    this.#port = port
    this.#memory = cpu.data
    const { PIN } = port.portConfig
    cpu.readHooks[PIN] = () => {
      const kept = bitsKept(cpu)
      const inputs = kept & ~this.outputs
      this.noteReading(inputs)
      if (inputs === kept) this.readingListeners[kept]?.()
      return cpu.data[PIN]!
    }
    port.addListener((value) => {
      this.#fromChip = value
      this.#pulledUp |= value
      this.#settle()
    })
  }

  get outputs(): number {
    return this.#memory[this.#port.portConfig.DDR]!
  }

  /** Outputs, and inputs with a pull-up. */
  get heldByChip(): number {
    return this.#pulledUp | this.outputs
  }

  noteReading(inputs: number): void {
    this.read |= inputs
    this.#pulledUp &= this.#fromChip | ~inputs
  }

  /** The firmware has read that pin, or lets it interrupt it. */
  isHeeded(bit: number): boolean {
    const { pinChange, externalInterrupts } = this.#port.portConfig
    const external = externalInterrupts[bit]
    const changes = pinChange ? this.#memory[pinChange.PCMSK]! : 0
    const isAwaited = external && this.#memory[external.EIMSK]! & (1 << external.index)
    return !!isAwaited || ((this.read | changes) & (1 << bit)) !== 0
  }

  followDrivers(bit: number): void {
    const held = [...this.drivers[bit]!.values()]
    const withBit = (bits: number, isSet: boolean) => (isSet ? bits | (1 << bit) : bits & ~(1 << bit))
    this.#heldHigh = withBit(this.#heldHigh, held.includes(true))
    this.#heldLow = withBit(this.#heldLow, held.includes(false))
    this.#settle()
  }

  #settle() {
    const { outputs } = this
    this.used |= outputs
    const asInputs = ((this.#fromChip & ~this.pulledDown) | this.#heldHigh) & ~this.#heldLow
    const levels = (this.#fromChip & outputs) | (asInputs & ~outputs)
    // The library applies no pull-ups: untold, INPUT_PULLUP would read low.
    const untold = (levels ^ this.#toldToChip) & ~outputs
    const changed = levels ^ this.levels
    this.#toldToChip ^= untold
    const held = outputs | this.#heldHigh | this.#heldLow
    const changedStrength = changed | (held ^ this.held)
    this.levels = levels
    this.held = held
    for (let bit = 0, left = untold | changedStrength; left !== 0; bit++, left >>= 1) {
      const mask = 1 << bit
      if (untold & mask) this.#port.setPin(bit, (levels & mask) !== 0)
      if (changedStrength & mask) for (const listener of this.strengthListeners[bit]!) listener()
      if (!(changed & mask)) continue
      for (const listener of this.listeners[bit]!) listener((levels & mask) !== 0, (outputs & mask) !== 0)
    }
  }
}

/**
 * All eight pins come with each reading. `digitalRead` keeps one of them, by the AND that follows at once, and some
 * instructions look at a single bit. Whatever reads in another way may want them all.
 */
function bitsKept({ progMem, pc, data }: CPU): number {
  const reading = progMem[pc]!
  const next = progMem[pc + 1]!
  if ((reading & 0xfc00) === 0x9800) return 1 << (reading & 7)
  const readInto = (reading >> 4) & 31
  const one = (next >> 4) & 31
  const other = ((next >> 5) & 16) | (next & 15)
  const isMasked = (next & 0xfc00) === 0x2000 && one !== other && (one === readInto || other === readInto)
  return isMasked ? data[one === readInto ? other : one]! : 0xff
}

/** A sketch running on an emulated ATmega328P, at the speed of the real one. */
import { Chip, CLOCK_HZ, type Eeprom } from '@larkspan/emulator/Chip.ts'
import { PinMonitor } from '@larkspan/emulator/PinMonitor.ts'

/** On a busy machine the board runs slow, and does not try to catch up. */
const LONGEST_STEP_MS = 20
const INSTRUCTIONS_AT_ONCE = 500

export class Firmware {
  readonly #chip: Chip
  #ranUntil = performance.now()

  constructor(flash: Uint8Array, eeprom: Eeprom) {
    this.#chip = new Chip(flash, eeprom)
    new PinMonitor(this.#chip) // Without it an open pin in INPUT_PULLUP reads low.
  }

  /** Takes bytes for its serial port, runs up to the present, and answers what it has sent. */
  receive(bytes: Buffer): number[] {
    const chip = this.#chip
    chip.sendSerial(bytes)
    const now = performance.now()
    const goal = chip.cpu.cycles + (Math.min(now - this.#ranUntil, LONGEST_STEP_MS) * CLOCK_HZ) / 1000
    this.#ranUntil = now
    const sent: number[] = []
    while (chip.cpu.cycles < goal) sent.push(...chip.run(INSTRUCTIONS_AT_ONCE))
    return sent
  }
}

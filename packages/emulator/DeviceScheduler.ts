import type { CPU } from 'avr8js'
import { CLOCK_HZ } from './Chip.ts'

const CYCLES_PER_US = CLOCK_HZ / 1e6

/** Simulated time, in microseconds. Callbacks run between two instructions, so only while the chip runs. */
export class DeviceScheduler {
  readonly #cpu: CPU

  constructor(cpu: CPU) {
    this.#cpu = cpu
  }

  get nowUs(): number {
    return this.#cpu.cycles / CYCLES_PER_US
  }

  afterUs(delayUs: number, callback: () => void): void {
    this.#cpu.addClockEvent(callback, Math.round(delayUs * CYCLES_PER_US))
  }

  /** The first call is made at once. */
  everyUs(periodUs: number, callback: () => void): void {
    const repeat = () => {
      callback()
      this.afterUs(periodUs, repeat)
    }
    repeat()
  }
}

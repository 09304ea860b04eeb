/** The voltages that the chip measures, and whether what it reads at any pin is more than chance. */
import { BOARD_PIN_DEFS, findBoardPin, SUPPLY_VOLTS } from '@larkspan/core/circuit/boardPins.ts'
import type { CircuitSpec } from '@larkspan/core/circuit/CircuitPart.ts'
import type { Chip } from './Chip.ts'
import type { DeviceScheduler } from './DeviceScheduler.ts'
import type { PinMonitor } from './PinMonitor.ts'
import { ADC_FULL_SCALE } from './parts/PartModel.ts'

/** Within it a loop reads again. */
const LONGEST_PAUSE_US = 2_500_000
/** For this long a sketch may want chance, to seed its random numbers. */
const SEEDING_US = 500_000

export class AnalogPins {
  readonly #scheduler: DeviceScheduler
  /** By channel. */
  readonly #volts: (number | undefined)[] = []
  /** Of pins to which nothing is wired. */
  readonly #chanceReadings = new Map<string, { beganUs: number; lastUs: number }>()

  constructor({ adc }: Chip, scheduler: DeviceScheduler, pin: PinMonitor, circuit: CircuitSpec) {
    this.#scheduler = scheduler
    const isOpen = (name: string) => !circuit.wiredPins.includes(name)
    for (const { name } of BOARD_PIN_DEFS.filter(({ name }) => isOpen(name)))
      pin.onReading(name, () => {
        if (pin.strength(name) === 0) this.#noteChance(name)
      })
    const { onADCRead } = adc
    adc.onADCRead = (input) => {
      if ('channel' in input) {
        const { channel } = input
        const name = `A${channel}`
        // `analogRead(7)` means no digital pin, but a channel that the Uno leaves open.
        const isOnBoard = findBoardPin(name) !== undefined
        if (isOnBoard) {
          pin.noteReading(name)
          // Without a voltage of its own it has that of its level, which a pull-up may lift.
          adc.channelValues[channel] = this.#volts[channel] ?? (pin.level(name) ? SUPPLY_VOLTS : 0)
        }
        if (isOpen(name) && !(isOnBoard && pin.strength(name) !== 0)) this.#noteChance(name)
      }
      onADCRead(input)
    }
  }

  /** What `analogRead` is to give there, or nothing to leave the pin to its level. */
  set(boardPin: string, value: number | undefined): void {
    const channel = findBoardPin(boardPin)?.analog
    // Half a step up: the library rounds down, and must not read 511 for 512.
    if (channel !== undefined)
      this.#volts[channel] =
        value === undefined ? undefined : ((value + 0.5) / (ADC_FULL_SCALE + 1)) * SUPPLY_VOLTS
  }

  /** The firmware has just read chance, and may yet go on. */
  get mayReadChance(): boolean {
    return this.#recent.length > 0
  }

  /** The open pins that the firmware goes on reading. */
  get readByChance(): string[] {
    return this.#recent.flatMap(([name, { beganUs, lastUs }]) => (lastUs - beganUs > SEEDING_US ? name : []))
  }

  get #recent() {
    return [...this.#chanceReadings].filter(([, { lastUs }]) => this.#isRecent(lastUs))
  }

  #isRecent = (atUs: number) => this.#scheduler.nowUs - atUs < LONGEST_PAUSE_US

  #noteChance(name: string) {
    const { nowUs } = this.#scheduler
    const before = this.#chanceReadings.get(name)
    const beganUs = before && this.#isRecent(before.lastUs) ? before.beganUs : nowUs
    this.#chanceReadings.set(name, { beganUs, lastUs: nowUs })
  }
}

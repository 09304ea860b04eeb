import { BOARD_PIN_DEFS } from '@larkspan/core/circuit/boardPins.ts'
import type { CircuitSpec } from '@larkspan/core/circuit/CircuitPart.ts'
import type { Chip } from './Chip.ts'
import type { DeviceScheduler } from './DeviceScheduler.ts'
import type { PinMonitor } from './PinMonitor.ts'

/** Within it a loop reads again. */
const LONGEST_PAUSE_US = 2_500_000
/** For this long a sketch may want chance, to seed its random numbers. */
const SEEDING_US = 500_000

/** What the firmware reads at analog pins to which nothing is wired. */
export class ChanceReadings {
  readonly #scheduler: DeviceScheduler
  readonly #readings = new Map<string, { beganUs: number; lastUs: number }>()

  constructor(
    { chip, scheduler, pin }: { chip: Chip; scheduler: DeviceScheduler; pin: PinMonitor },
    circuit: CircuitSpec,
  ) {
    this.#scheduler = scheduler
    const { adc } = chip
    const wired = [...circuit.analogPins, ...circuit.parts.flatMap(({ pins }) => Object.values(pins))].map(
      ({ boardPin }) => boardPin,
    )
    const open = BOARD_PIN_DEFS.filter(({ name, analog }) => analog !== undefined && !wired.includes(name))
    const { onADCRead } = adc
    adc.onADCRead = (input) => {
      const read = 'channel' in input && open.find(({ analog }) => analog === input.channel)
      if (read && pin.strength(read.name) === 0) this.#note(read.name)
      onADCRead(input)
    }
  }

  /** It may yet go on. */
  get isRecent(): boolean {
    return this.#recent.length > 0
  }

  /** The pins that the firmware goes on reading. */
  get pins(): string[] {
    return this.#recent.flatMap(([name, { beganUs, lastUs }]) => (lastUs - beganUs > SEEDING_US ? name : []))
  }

  get #recent() {
    return [...this.#readings].filter(([, { lastUs }]) => this.#isRecent(lastUs))
  }

  #isRecent = (atUs: number) => this.#scheduler.nowUs - atUs < LONGEST_PAUSE_US

  #note(name: string) {
    const nowUs = this.#scheduler.nowUs
    const before = this.#readings.get(name)
    const beganUs = before && this.#isRecent(before.lastUs) ? before.beganUs : nowUs
    this.#readings.set(name, { beganUs, lastUs: nowUs })
  }
}

/** The simulation's worker: answers its host's messages, and runs the board in slices that keep step with the clock. */
import { errorText } from '@larkspan/core/result.ts'
import { blankEeprom, CLOCK_HZ } from './Chip.ts'
import { loadIntelHex } from './loadIntelHex.ts'
import type { SimHostMessage, SimWorkerMessage } from './messages.ts'
import { needsLargerChip } from './needsLargerChip.ts'
import { Simulation } from './Simulation.ts'

/** Some 5 ms of simulated time. */
export const SLICE_INSTRUCTIONS = 64_000
const MAX_SLICE_INSTRUCTIONS = 400_000
const [MIN_SPEED, MAX_SPEED] = [0.1, 8]
/** Slices follow one another for at most so long before messages get their turn. */
const LONGEST_TURN_MS = 16
/** A machine that cannot keep up runs slow; it does not rush to make up for more than this. */
const MAX_LAG_MS = 100
const PART_STATE_INTERVAL_MS = 50

export class RunLoop {
  readonly #post: (message: SimWorkerMessage) => void
  #boot: (() => Simulation) | undefined
  #simulation: Simulation | undefined
  #speed = 1
  /** Set while the board runs. */
  #timer: ReturnType<typeof setTimeout> | undefined
  /** The time on the clock that the board has reached. */
  #reachedMs = 0
  #statesPostedMs = 0

  constructor(post: (message: SimWorkerMessage) => void) {
    this.#post = post
  }

  receive(message: SimHostMessage): void {
    switch (message.type) {
      case 'load':
        this.#load(message)
        break
      case 'reset':
        this.#restart(this.#boot)
        this.#post({ type: 'restarted' })
        break
      case 'run':
        if (this.#timer !== undefined || !this.#simulation) break
        this.#reachedMs = performance.now()
        this.#takeTurn(this.#simulation)
        break
      case 'pause':
        this.#stop()
        this.#postStates()
        this.#postStatus()
        break
      case 'speed':
        this.#speed = Math.min(MAX_SPEED, Math.max(MIN_SPEED, message.value || 1))
        break
      case 'partInput':
        this.#simulation?.input(message.partId, message.input)
        this.#postStates()
        break
      case 'serialIn':
        this.#simulation?.chip.sendSerial(message.bytes)
    }
  }

  #load({ hex, circuit }: Extract<SimHostMessage, { type: 'load' }>) {
    const [flash, eeprom] = [loadIntelHex(hex), blankEeprom()]
    if (flash && !needsLargerChip(flash)) {
      this.#restart(() => new Simulation(flash, eeprom, circuit))
      this.#post({ type: 'loaded' })
    } else {
      this.#restart(undefined)
      this.#post({ type: 'loaded', refusal: flash ? 'otherChip' : 'notIntelHex' })
    }
  }

  #restart(boot: (() => Simulation) | undefined) {
    this.#stop()
    this.#boot = boot
    this.#simulation = boot?.()
  }

  #stop() {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }

  #takeTurn(simulation: Simulation) {
    const start = performance.now()
    this.#reachedMs = Math.max(this.#reachedMs, start - MAX_LAG_MS)
    try {
      do this.#runSlice(simulation)
      while (this.#reachedMs < performance.now() && performance.now() - start < LONGEST_TURN_MS)
    } catch (error) {
      this.#stop()
      this.#post({ type: 'error', message: errorText(error) })
      return
    }
    this.#timer = setTimeout(
      () => this.#takeTurn(simulation),
      Math.max(0, this.#reachedMs - performance.now()),
    )
    if (start - this.#statesPostedMs >= PART_STATE_INTERVAL_MS) this.#postStates()
    this.#postStatus()
  }

  #runSlice(simulation: Simulation) {
    const { cpu } = simulation.chip
    const before = cpu.cycles
    const bytes = simulation.run(
      Math.min(Math.round(SLICE_INSTRUCTIONS * this.#speed), MAX_SLICE_INSTRUCTIONS),
    )
    this.#reachedMs += ((cpu.cycles - before) * 1000) / CLOCK_HZ / this.#speed
    if (bytes.length > 0) this.#post({ type: 'serial', bytes })
  }

  #postStates() {
    const states = this.#simulation?.drainStates()
    if (!states?.size) return
    this.#statesPostedMs = performance.now()
    this.#post({ type: 'partState', states })
  }

  #postStatus() {
    const cycles = this.#simulation?.chip.cpu.cycles ?? 0
    this.#post({
      type: 'status',
      running: this.#timer !== undefined,
      cycles,
      activity: this.#simulation?.activity,
      faults: this.#simulation?.faults,
    })
  }
}

/** One run of a firmware in its circuit, from the moment the power comes on. */
import { SUPPLY_VOLTS } from '@larkspan/core/circuit/boardPins.ts'
import type { CircuitPart, CircuitSpec } from '@larkspan/core/circuit/CircuitPart.ts'
import { isReset, voltsAt } from '@larkspan/core/circuit/currentPaths.ts'
import { hasBehaviorModel } from '@larkspan/core/circuit/partCatalog.ts'
import { AnalogPins } from './AnalogPins.ts'
import { Chip, type Eeprom } from './Chip.ts'
import { DeviceScheduler } from './DeviceScheduler.ts'
import { FaultFinder, SERIAL_PINS } from './FaultFinder.ts'
import { I2cBus } from './I2cBus.ts'
import type { Activity, PartInput, PartState, RunFault } from './messages.ts'
import { PinMonitor } from './PinMonitor.ts'
import { boardModel } from './parts/ledModels.ts'
import { ADC_FULL_SCALE, type OnInput } from './parts/PartModel.ts'
import { PART_MODELS } from './parts/partModels.ts'

/** Nine pulses of the clock line. */
const LEVELS_PER_I2C_BYTE = 18

export class Simulation {
  readonly chip: Chip
  readonly #faultFinder: FaultFinder
  readonly #inputs = new Map<string, OnInput>()
  readonly #pressed = new Set<string>()
  /** What the user holds down decides what analog inputs read, and whether the board is reset. */
  readonly #settleButtons: () => void
  /** For each board pin that parts are wired to. */
  readonly #wired: { parts: string[]; changes: number }[] = []
  readonly #i2c: { bus: I2cBus; parts: string[] }
  #states = new Map<string, PartState>()
  #serialBytes = 0

  constructor(flash: Uint8Array, eeprom: Eeprom, circuit: CircuitSpec) {
    const { parts, analogPins } = circuit
    const chip = new Chip(flash, eeprom)
    this.chip = chip
    const scheduler = new DeviceScheduler(chip.cpu)
    const i2c = new I2cBus(chip.twi, scheduler)
    const pin = new PinMonitor(chip)
    const analog = new AnalogPins(chip, scheduler, pin, circuit)
    this.#i2c = { bus: i2c, parts: parts.filter(({ i2cReady }) => i2cReady).map(({ id }) => id) }
    this.#faultFinder = new FaultFinder({ chip, i2c, pin, analog }, circuit)
    const isPressed = (button: string) => this.#pressed.has(button)
    const board = {
      isPressed,
      pin,
      scheduler,
      i2c,
      setAnalog(boardPin: string, value: number) {
        analog.set(boardPin, value)
        pin.drive(boardPin, value > ADC_FULL_SCALE / 2, 'voltage')
      },
    }
    for (const part of parts) {
      const publish = (state: PartState) => void this.#states.set(part.id, state)
      if (part.isPowerless) continue
      const onInput = PART_MODELS.get(part.type)?.({ ...board, part, publish })
      if (onInput) this.#inputs.set(part.id, onInput)
    }
    boardModel({
      ...board,
      publish: (state) => {
        for (const id of circuit.boards) this.#states.set(id, state)
      },
    })
    this.#settleButtons = () => {
      chip.holdInReset(circuit.boards.some(isPressed) || isReset(circuit.resetPins, isPressed))
      for (const { boardPin, junction } of analogPins) {
        const volts = junction && voltsAt(junction, isPressed)
        analog.set(boardPin, volts === undefined ? undefined : (volts / SUPPLY_VOLTS) * ADC_FULL_SCALE)
      }
    }
    this.#settleButtons()
    this.#countChanges(
      board.pin,
      parts.filter(({ type }) => hasBehaviorModel(type)),
    )
  }

  /** Executes that many instructions and answers what the serial port has sent meanwhile. */
  run(instructions: number): Uint8Array {
    const sent = this.chip.run(instructions)
    this.#serialBytes += sent.length
    return Uint8Array.from(sent)
  }

  input(partId: string, input: PartInput): void {
    if (input.pressed) {
      this.#pressed.add(partId)
      this.#faultFinder.notePress(partId)
    } else if (input.pressed === false) this.#pressed.delete(partId)
    this.#inputs.get(partId)?.(input)
    this.#settleButtons()
  }

  /** The newest state of each part that has changed since the last call. */
  drainStates(): Map<string, PartState> {
    const states = this.#states
    this.#states = new Map()
    return states
  }

  get faults(): RunFault[] {
    return this.#faultFinder.faults
  }

  /** Nothing while it proves nothing. */
  get activity(): Activity | undefined {
    if (this.#faultFinder.provesNothing) return undefined
    // The emulated bus moves no pins.
    const onBus = { parts: this.#i2c.parts, changes: this.#i2c.bus.heard * LEVELS_PER_I2C_BYTE }
    const changed = [...this.#wired, onBus].filter(({ changes }) => changes > 0)
    return {
      pinChanges: changed.reduce((sum, { changes }) => sum + changes, 0),
      parts: [...new Set(changed.flatMap(({ parts }) => parts))],
      serialBytes: this.#serialBytes,
    }
  }

  #countChanges(monitor: PinMonitor, parts: CircuitPart[]) {
    const ends = parts.flatMap(({ id, pins }) =>
      Object.values(pins).map(({ boardPin }) => ({ id, boardPin })),
    )
    for (const [boardPin, wiredEnds] of Map.groupBy(ends, (end) => end.boardPin)) {
      if (!boardPin) continue
      const counter = { parts: wiredEnds.map(({ id }) => id), changes: 0 }
      this.#wired.push(counter)
      const isTaken = SERIAL_PINS.includes(boardPin) ? () => this.chip.isSerialOn : () => false
      monitor.onEdge(boardPin, (_, byChip) => {
        if (byChip && !isTaken()) counter.changes++
      })
    }
  }
}

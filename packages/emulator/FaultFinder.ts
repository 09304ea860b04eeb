/** Finds where the sketch and its circuit do not fit each other, which only a run shows. */
import type { CircuitPart, CircuitSpec } from '@larkspan/core/circuit/CircuitPart.ts'
import { findCatalogEntry, hasBehaviorModel } from '@larkspan/core/circuit/partCatalog.ts'
import { ChanceReadings } from './ChanceReadings.ts'
import type { Chip } from './Chip.ts'
import type { DeviceScheduler } from './DeviceScheduler.ts'
import type { I2cBus } from './I2cBus.ts'
import type { RunFault } from './messages.ts'
import type { PinMonitor } from './PinMonitor.ts'

/** While the serial port is on they obey neither `digitalWrite` nor what is wired to them. */
export const SERIAL_PINS = ['0', '1']
/** With these the sketch does not hear what the circuit has to tell it. */
const PROVE_NOTHING: RunFault['kind'][] = ['openInputs', 'openButtons', 'drivenEchos', 'otherI2cAddress']

interface Board {
  chip: Chip
  scheduler: DeviceScheduler
  i2c: I2cBus
  pin: PinMonitor
}

export class FaultFinder {
  readonly #board: Board
  readonly #chanceReadings: ChanceReadings
  readonly #onSerialPins: string[]
  readonly #echoes: { id: string; boardPin: string }[]
  /** What shows something, with the pins that alone can make it do so. */
  readonly #shown: { id: string; boardPins: string[] }[]

  constructor(board: Board, circuit: CircuitSpec) {
    const { parts, analogPins } = circuit
    this.#board = board
    this.#chanceReadings = new ChanceReadings(board, circuit)
    this.#onSerialPins = parts
      .filter(({ type }) => hasBehaviorModel(type))
      .filter(({ pins }) => Object.values(pins).some(({ boardPin }) => SERIAL_PINS.includes(boardPin!)))
      .map(({ id }) => id)
    // Some let trigger and echo share a pin.
    this.#echoes = parts.flatMap(({ id, pins: { TRIG, ECHO } }) =>
      ECHO?.boardPin && ECHO.boardPin !== TRIG!.boardPin ? { id, boardPin: ECHO.boardPin } : [],
    )
    const [inputs, outputs] = ['input', 'output'].map((category) =>
      parts.filter(({ type }) => findCatalogEntry(type)!.category === category),
    )
    const fedOrMeasured = [...inputs!.flatMap(signalPins), ...analogPins.map(({ boardPin }) => boardPin)]
    this.#shown = outputs!
      .filter(({ i2cReady }) => i2cReady === undefined)
      .map((part) => ({ id: part.id, boardPins: signalPins(part) }))
      .filter(
        ({ boardPins }) => boardPins.length > 0 && !boardPins.some((pin) => fedOrMeasured.includes(pin)),
      )
  }

  /** The worst first. */
  get faults(): RunFault[] {
    const { chip, i2c, pin } = this.#board
    const onSerialPins = chip.isSerialOn ? this.#onSerialPins : []
    const idle = this.#shown.filter(({ boardPins }) => boardPins.every((name) => pin.isUnused(name)))
    const faults: RunFault[] = [
      { kind: 'openInputs', ids: this.#chanceReadings.pins },
      { kind: 'openButtons', ids: pin.openParts },
      { kind: 'drivenEchos', ids: idsOf(this.#echoes.filter(({ boardPin }) => pin.isOutput(boardPin))) },
      {
        kind: i2c.hasUncalled ? 'otherI2cAddress' : 'unansweredI2c',
        ids: i2c.unanswered.map((to) => `0x${to.toString(16).toUpperCase()}`),
      },
      { kind: 'onSerialPins', ids: onSerialPins },
      { kind: 'idleOutputs', ids: idsOf(idle).filter((id) => !onSerialPins.includes(id)) },
    ]
    return faults.filter(({ ids }) => ids.length > 0)
  }

  /** What the sketch does may rest on chance, or on silence. */
  get provesNothing(): boolean {
    return this.#chanceReadings.isRecent || this.faults.some(({ kind }) => PROVE_NOTHING.includes(kind))
  }
}

const idsOf = (parts: { id: string }[]) => parts.map(({ id }) => id)

const signalPins = ({ pins }: CircuitPart) =>
  Object.values(pins).flatMap(({ boardPin, power, ground }) =>
    boardPin && !power && !ground ? boardPin : [],
  )

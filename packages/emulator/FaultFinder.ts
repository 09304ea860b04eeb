/** Finds where the sketch and its circuit do not fit each other, which only a run shows. */
import type { CircuitPart, CircuitSpec } from '@larkspan/core/circuit/CircuitPart.ts'
import { findCatalogEntry, hasBehaviorModel } from '@larkspan/core/circuit/partCatalog.ts'
import type { AnalogPins } from './AnalogPins.ts'
import type { Chip } from './Chip.ts'
import type { I2cBus } from './I2cBus.ts'
import type { RunFault } from './messages.ts'
import type { PinMonitor } from './PinMonitor.ts'

/** While the serial port is on they obey neither `digitalWrite` nor what is wired to them. */
export const SERIAL_PINS = ['0', '1']
/** `pinMode` and `digitalWrite` come one after the other, and what holds between them harms nobody. */
const HARMFUL_CYCLES = 16_000
/** With these a real board suffers, or the sketch does not hear what the circuit has to tell it. */
const PROVE_NOTHING: RunFault['kind'][] = [
  'shortingButtons',
  'unfedParts',
  'openInputs',
  'openButtons',
  'liftedButtons',
  'drivenEchos',
  'unknownInputs',
  'otherI2cAddress',
]

interface Board {
  chip: Chip
  i2c: I2cBus
  pin: PinMonitor
  analog: AnalogPins
}

export class FaultFinder {
  readonly #board: Board
  readonly #unknownInputs: CircuitSpec['unknownInputs']
  readonly #onSerialPins: string[]
  readonly #echoes: { id: string; boardPin: string }[]
  /** What does something only when the sketch tells it to, with the pins for that. */
  readonly #driven: { id: string; boardPins: string[] }[]
  readonly #buttons: { id: string; boardPins: string[] }[]
  /** Buttons that give their pin the level of the supply. */
  readonly #lifting: string[]
  readonly #pressed = new Set<string>()
  /** Buttons that lead from a signal pin to a rail, with the time for which the sketch has driven that pin against it. */
  readonly #shorts: { id: string; boardPin: string; isHigh: boolean; cyclesAgainst: () => number }[]
  /** Parts that a signal pin feeds, with the time for which it has. */
  readonly #fedByPins: { id: string; cyclesFed: () => number }[]

  constructor(board: Board, circuit: CircuitSpec) {
    const { parts, analogPins, unknownInputs } = circuit
    this.#board = board
    this.#unknownInputs = unknownInputs
    this.#onSerialPins = parts
      .filter(({ type }) => hasBehaviorModel(type))
      .filter(({ pins }) => Object.values(pins).some(({ boardPin }) => SERIAL_PINS.includes(boardPin!)))
      .map(({ id }) => id)
    // Some let trigger and echo share a pin.
    this.#echoes = parts.flatMap(({ id, pins: { TRIG, ECHO } }) =>
      ECHO?.boardPin && ECHO.boardPin !== TRIG!.boardPin ? { id, boardPin: ECHO.boardPin } : [],
    )
    this.#buttons = parts
      .filter(({ type }) => type === 'wokwi-pushbutton')
      .map(({ id, pins }) => ({
        id,
        boardPins: Object.values(pins).flatMap(({ boardPin }) => boardPin ?? []),
      }))
      .filter(({ boardPins }) => boardPins.length > 0)
    this.#lifting = parts
      .filter(({ type }) => type === 'wokwi-pushbutton')
      .filter(({ pins }) => Object.values(pins).some(({ railLevel }) => railLevel))
      .map(({ id }) => id)
    this.#shorts = parts.flatMap(({ id, type, pins }) => {
      if (type !== 'wokwi-pushbutton') return []
      const sides = [pins['1.l']!, pins['2.l']!]
      const boardPin = sides.find(({ directPin }) => directPin)?.directPin
      const rail = sides.find(({ railLevel }) => railLevel !== undefined)?.railLevel
      if (!boardPin || rail === undefined) return []
      return { id, boardPin, isHigh: !rail, cyclesAgainst: cyclesDriven(board, boardPin, !rail) }
    })
    this.#fedByPins = parts.flatMap(({ id, pins: { VCC, VIN, SIG, AO } }) => {
      const boardPin = VCC?.directPin ?? VIN?.directPin
      // What gives a voltage gives none without power, which the sketch can see.
      if (!boardPin || SIG || AO) return []
      return { id, cyclesFed: cyclesDriven(board, boardPin, true) }
    })
    const inputs = parts.filter(({ type }) => findCatalogEntry(type)!.category === 'input')
    const feeding = inputs.filter((part) => !questionPin(part)).flatMap(signalPins)
    const fedOrMeasured = [...feeding, ...analogPins.map(({ boardPin }) => boardPin)]
    this.#driven = parts
      .filter(({ type, i2cReady }) => hasBehaviorModel(type) && i2cReady === undefined)
      .map((part) => ({ id: part.id, boardPins: drivenPins(part) }))
      .filter(
        ({ boardPins }) => boardPins.length > 0 && !boardPins.some((pin) => fedOrMeasured.includes(pin)),
      )
  }

  /** Only then does the user expect anything of a button. */
  notePress(button: string): void {
    this.#pressed.add(button)
  }

  /** The worst first. */
  get faults(): RunFault[] {
    const { chip, i2c, pin, analog } = this.#board
    const onSerialPins = chip.isSerialOn ? this.#onSerialPins : []
    const idle = this.#driven.filter(({ boardPins }) => boardPins.every((name) => pin.isUnused(name)))
    const isLeftAlone = (name: string) => pin.isUnused(name) && !pin.isHeeded(name)
    const unread = this.#buttons.filter(
      ({ id, boardPins }) => this.#pressed.has(id) && boardPins.every(isLeftAlone),
    )
    const shorting = this.#shorts.filter(({ cyclesAgainst }) => cyclesAgainst() > HARMFUL_CYCLES)
    const faults: RunFault[] = [
      { kind: 'shortingButtons', ids: idsOf(shorting) },
      { kind: 'unfedParts', ids: idsOf(this.#fedByPins.filter(({ cyclesFed }) => cyclesFed() === 0)) },
      { kind: 'openInputs', ids: analog.readByChance },
      { kind: 'openButtons', ids: pin.openParts },
      { kind: 'liftedButtons', ids: pin.liftedParts.filter((id) => this.#lifting.includes(id)) },
      { kind: 'drivenEchos', ids: idsOf(this.#echoes.filter(({ boardPin }) => pin.isOutput(boardPin))) },
      {
        kind: 'unknownInputs',
        ids: [...new Set(idsOf(this.#unknownInputs.filter(({ boardPin }) => pin.isHeeded(boardPin))))],
      },
      {
        kind: i2c.hasUncalled ? 'otherI2cAddress' : 'unansweredI2c',
        ids: i2c.unanswered.map((to) => `0x${to.toString(16).toUpperCase()}`),
      },
      { kind: 'onSerialPins', ids: onSerialPins },
      { kind: 'unreadButtons', ids: idsOf(unread) },
    ]
    const named = faults.flatMap(({ ids }) => ids)
    faults.push({ kind: 'idleOutputs', ids: idsOf(idle).filter((id) => !named.includes(id)) })
    return faults.filter(({ ids }) => ids.length > 0)
  }

  /** What the sketch does may rest on chance, or on silence. */
  get provesNothing(): boolean {
    const { analog, pin } = this.#board
    // Perhaps not for long enough yet.
    const isShorting = this.#shorts.some(({ boardPin, isHigh }) => pin.isHeldByChip(boardPin, isHigh))
    return isShorting || analog.mayReadChance || this.faults.some(({ kind }) => PROVE_NOTHING.includes(kind))
  }
}

/** Answers for how long the firmware has held that pin at that level. */
function cyclesDriven({ chip: { cpu }, pin }: Board, boardPin: string, isHigh: boolean): () => number {
  let total = 0
  let since: number | undefined
  function addUp() {
    if (since !== undefined) total += cpu.cycles - since
    since = pin.isHeldByChip(boardPin, isHigh) ? cpu.cycles : undefined
    return total
  }
  pin.onStrength(boardPin, addUp)
  return addUp
}

const idsOf = (parts: { id: string }[]) => parts.map(({ id }) => id)

/** Of an output every signal, of an input the one that asks it. */
const drivenPins = (part: CircuitPart) =>
  findCatalogEntry(part.type)!.category === 'output'
    ? signalPins(part)
    : [questionPin(part)?.boardPin ?? []].flat()

/** Where a sensor that speaks only when it is asked hears the question. */
const questionPin = ({ pins }: CircuitPart) => pins.TRIG ?? pins.SDA

const signalPins = ({ pins }: CircuitPart) =>
  Object.values(pins).flatMap(({ boardPin, power, ground }) =>
    boardPin && !power && !ground ? boardPin : [],
  )

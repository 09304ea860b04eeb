import type { CurrentPath, Junction } from './currentPaths.ts'
import type { TraceResult } from './netlist.ts'

export interface PartPin extends TraceResult {
  /** To anything that could be of use to it, also to what the simulation does not know. */
  isWired: boolean
  /** The pins of the board that it is wired to in vain, as a servo's supply is to RESET. */
  deadEnd?: string
  /** Resistors that let it have no light, however it is wired beyond them. */
  darkenedBy?: string[]
  /** To nothing but the board, if at all. */
  isAlone: boolean
  /** The level of the rail that it is wired to without a resistor. */
  railLevel?: boolean
  /** The signal pin that it is wired to without a resistor. */
  directPin?: string
  /** Of that rail, unless it is ground. */
  volts?: number
}

export interface CircuitPart {
  id: string
  type: string
  /** The catalogue's defaults, overlaid by the diagram's. */
  attrs: Record<string, string>
  pins: Record<string, PartPin>
  /** It is wired where it gets no power, and does nothing. */
  isPowerless?: boolean
  /** Of an LED: the ways from each leg to the board, the shortest first. */
  paths?: Record<'A' | 'C', CurrentPath[]>
  /** For a part on the I2C bus: it is wired to the board's I2C pins. */
  i2cReady?: boolean
}

/** An analog input that resistors or buttons are wired to. */
export interface AnalogPin {
  boardPin: string
  /** Nothing where the ways are too tangled to tell its voltage. */
  junction?: Junction
}

/** A circuit as the simulation needs it. */
export interface CircuitSpec {
  /** The ids of the boards, which are not among the parts. */
  boards: string[]
  parts: CircuitPart[]
  /** The boards' pins that have a wire, wherever it leads. */
  wiredPins: string[]
  analogPins: AnalogPin[]
  /** Signal pins at which only a part that the catalogue lacks could tell the sketch anything. */
  unknownInputs: { id: string; boardPin: string }[]
  /** What pulls at the boards' wired reset pins. Nothing where the ways are too tangled. */
  resetPins: (Junction | undefined)[]
}

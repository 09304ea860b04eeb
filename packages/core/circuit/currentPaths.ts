/** Where current can go from a pin: over wires, resistors, pressed buttons and LEDs, until it reaches the board. */
import {
  findBoardPin,
  isBoardType,
  isGroundPinName,
  isReferencePinName,
  isSupplyPinName,
  SUPPLY_VOLTS,
  supplyVoltsOf,
} from './boardPins.ts'
import { partIdOf, pinNameOf } from './diagram.ts'
import { type Netlist, peersOf, typeOf } from './netlist.ts'
import { ohmsOf, withDefaultAttrs } from './partAttributes.ts'

/** No voltage can be told where current has so many ways. */
const MOST_JUNCTIONS = 200
const RESET_VOLTS = 1
const CONTACT_OHMS = 0.01
const RAIL_OHMS = 1e-6
/** An LED is bright up to the first, and dark from the second on. */
const [BRIGHT_OHMS, DARK_OHMS] = [10_000, 300_000]
/** What LEDs take before they glow. */
const [RED_VOLTS, BLUE_VOLTS] = [1.9, 3]
const CONDUCTORS = ['wokwi-resistor', 'wokwi-pushbutton']
const LIKE_BLUE = /blue|white|purple|violet|cyan|pink/i

/** What is wired together at one point. */
export interface Junction {
  /** Of the board's rail here. */
  volts?: number
  /** The board's signal pin here. */
  boardPin?: string
  /** None where the board is: it decides the voltage. */
  branches: Branch[]
  /** A part is wired here that lets current through in its own way, as a knob or an unknown one does. */
  isLost?: boolean
}

interface Branch {
  ohms: number
  /** What an LED takes on this way. */
  drop: number
  /** It must be pressed. */
  button?: string
  resistor?: string
  to: Junction
}

/** One way to the board. */
export interface CurrentPath {
  end: Pick<Junction, 'volts' | 'boardPin'>
  ohms: number
  drop: number
  buttons: string[]
  resistors: string[]
}

export type IsPressed = (button: string) => boolean

/**
 * Current enters an LED at its anode and leaves it at its cathode, so it is met at one of the two; where none is named,
 * LEDs let nothing through. Answers nothing for a net with too many ways, or, unless LEDs are met, where two meet again.
 */
export function followCurrent(netlist: Netlist, start: string, ledLeg?: 'A' | 'C'): Junction | undefined {
  const met = new Set<number | undefined>()
  let junctions = 0
  let isClear = true

  function visit(pin: string, path: (number | undefined)[]): Junction {
    const net = netlist.netOfPin.get(pin)
    const pins = [pin, ...peersOf(netlist, pin)]
    const onBoard = pins.filter((other) => other !== start && isBoardType(typeOf(netlist, other)))
    // The analog reference can be measured, but lights nothing.
    const names = onBoard.map(pinNameOf).filter((name) => !ledLeg || !isReferencePinName(name))
    const end = boardEnd(names)
    if (end) return { ...end, branches: [] }

    isClear &&= ++junctions <= MOST_JUNCTIONS && (ledLeg !== undefined || !met.has(net))
    met.add(net)
    const isNew = ({ leg }: { leg: string }) =>
      netlist.netOfPin.has(leg) && ![...path, net].includes(netlist.netOfPin.get(leg))
    const crossings = isClear ? pins.flatMap((leg) => crossingsOf(netlist, leg, ledLeg)).filter(isNew) : []
    const [throughLeds, others] = [true, false].map((isLed) =>
      crossings.filter(({ drop }) => drop > 0 === isLed),
    )
    const follow = (ways: typeof crossings) =>
      ways.map(({ leg, ...branch }) => ({ ...branch, to: visit(leg, [...path, net]) }))
    const branches = follow(others!)
    // What a resistor holds, the LEDs beside it do not change: among many LEDs their ways would be without number.
    const isHeld = pathsOf({ branches }).some(({ buttons }) => buttons.length === 0)
    const followed = ledLeg ? [...CONDUCTORS, 'wokwi-led'] : CONDUCTORS
    const isLost = pins.some((other) => other !== start && !followed.includes(typeOf(netlist, other)))
    return { branches: isHeld ? branches : [...branches, ...follow(throughLeds!)], isLost }
  }

  const junction = visit(start, [])
  return isClear ? junction : undefined
}

/** No current gets from there to the board. */
export const isOpen = ({ volts, boardPin, branches, isLost }: Junction): boolean =>
  (volts ?? boardPin) === undefined && !isLost && branches.every(({ to }) => isOpen(to))

/** Every way to the board, the one with the least resistance first. */
export const pathsOf = ({ branches, ...end }: Junction): CurrentPath[] =>
  branches.length === 0 && (end.volts ?? end.boardPin) !== undefined
    ? [{ end, ohms: 0, drop: 0, buttons: [], resistors: [] }]
    : branches
        .flatMap(({ to, button, resistor, ohms, drop }) =>
          pathsOf(to).map((path) => ({
            end: path.end,
            ohms: path.ohms + ohms,
            drop: path.drop + drop,
            buttons: button ? [button, ...path.buttons] : path.buttons,
            resistors: resistor ? [resistor, ...path.resistors] : path.resistors,
          })),
        )
        .sort((a, b) => a.ohms - b.ohms)

/** The voltage that the rails give to an input. Signal pins count as inputs too. */
export const voltsAt = (junction: Junction, isPressed: IsPressed): number | undefined =>
  sourceAt(junction, isPressed)?.volts

/** Only something that pulls it low resets a board, which holds that pin high by itself. */
export const isReset = (resetPins: (Junction | undefined)[], isPressed: IsPressed): boolean =>
  resetPins.some((junction) => junction && (voltsAt(junction, isPressed) ?? SUPPLY_VOLTS) < RESET_VOLTS)

function sourceAt(
  { volts, branches }: Junction,
  isPressed: IsPressed,
): { volts: number; ohms: number } | undefined {
  if (volts !== undefined) return { volts, ohms: RAIL_OHMS }
  const sources = branches.flatMap(({ to, button, ohms }) => {
    const source = !button || isPressed(button) ? sourceAt(to, isPressed) : undefined
    return source ? { volts: source.volts, siemens: 1 / (ohms + source.ohms) } : []
  })
  const siemens = sources.reduce((sum, source) => sum + source.siemens, 0)
  if (siemens === 0) return undefined
  return {
    volts: sources.reduce((sum, source) => sum + source.volts * source.siemens, 0) / siemens,
    ohms: 1 / siemens,
  }
}

export const ledVolts = ({ color = '' }: Record<string, string>): number =>
  LIKE_BLUE.test(color) ? BLUE_VOLTS : RED_VOLTS

/** How much light is left behind such a resistance. With little current it falls faster than that does. */
export function lightBehind(ohms: number): number {
  if (ohms >= DARK_OHMS) return 0
  return Math.min(1, BRIGHT_OHMS / ohms) ** 2
}

function boardEnd(names: string[]): Pick<Junction, 'volts' | 'boardPin'> | undefined {
  if (names.some(isGroundPinName)) return { volts: 0 }
  const supply = names.find(isSupplyPinName)
  if (supply) return { volts: supplyVoltsOf(supply) }
  const boardPin = names.map(findBoardPin).find(Boolean)?.name
  return boardPin ? { boardPin } : undefined
}

/** Where current comes out of a part that it has entered at a leg, and what it meets there. */
function crossingsOf(
  netlist: Netlist,
  entry: string,
  ledLeg?: 'A' | 'C',
): (Omit<Branch, 'to'> & { leg: string })[] {
  const [id, name] = [partIdOf(entry), pinNameOf(entry)]
  const attrs = withDefaultAttrs(typeOf(netlist, entry), netlist.parts.get(id)?.attrs)
  switch (typeOf(netlist, entry)) {
    case 'wokwi-resistor':
      return [{ leg: `${id}:${name === '1' ? 2 : 1}`, ohms: ohmsOf(attrs.value!), drop: 0, resistor: id }]
    case 'wokwi-pushbutton': {
      const side = name.startsWith('1') ? '2' : '1'
      const leg = [`${id}:${side}.l`, `${id}:${side}.r`].find((pin) => netlist.netOfPin.has(pin))
      return leg ? [{ leg, ohms: CONTACT_OHMS, drop: 0, button: id }] : []
    }
    case 'wokwi-led':
      return name === ledLeg
        ? [{ leg: `${id}:${name === 'A' ? 'C' : 'A'}`, ohms: 0, drop: ledVolts(attrs) }]
        : []
    default:
      return []
  }
}

/** Which pins are wired together, and what of the board a pin reaches. */
import type { Language } from '../i18n/lookup.ts'
import { tCircuit } from '../i18n/texts/circuitTexts.ts'
import { findBoardPin, isBoardType, isGroundPinName, isSupplyPinName } from './boardPins.ts'
import { type Diagram, partIdOf, pinNameOf } from './diagram.ts'
import { findCatalogEntry } from './partCatalog.ts'

/** A potentiometer is not among them: its three pins mean different things. */
const PASS_THROUGH_TYPES = ['wokwi-resistor']
const MAX_RESISTORS_IN_SERIES = 8
const PASSIVE_TYPES = [...PASS_THROUGH_TYPES, 'wokwi-pushbutton']

export interface Netlist {
  /** Each net has at least two endpoints, in the order in which the wires name them. */
  nets: { id: number; pins: string[] }[]
  netOfPin: Map<string, number>
  /** Each part's type, its attributes and its wired endpoints, by id. */
  parts: Map<string, { type: string; attrs?: Record<string, string>; pins: string[] }>
  warnings: string[]
}

export interface TraceResult {
  ground: boolean
  power: boolean
  /** The nearest signal pin, spelt as `BOARD_PIN_DEFS` spells it. */
  boardPin?: string
  /** Only resistors and buttons are between it and the board: no other part can give it a level. */
  isPassive?: boolean
}

/**
 * Endpoints are compared as exact texts: a board's ground pins are separate nets unless they are wired. Wired pins that
 * are one inside their part are in one net.
 */
export function buildNetlist(diagram: Diagram, language?: Language): Netlist {
  const warnings: string[] = []
  const parents = new Map<string, string>()
  function rootOf(pin: string): string {
    const parent = parents.get(pin) ?? pin
    const root = parent === pin ? pin : rootOf(parent)
    parents.set(pin, root)
    return root
  }
  for (const { from, to } of diagram.connections) {
    if (from.includes(':') && to.includes(':')) parents.set(rootOf(from), rootOf(to))
    else warnings.push(tCircuit('diagram.wireWithoutPin', language, { from, to }))
  }
  for (const { id, type } of diagram.parts) {
    for (const group of findCatalogEntry(type)?.pinGroups ?? []) {
      const [first, ...others] = group.map((name) => `${id}:${name}`).filter((pin) => parents.has(pin))
      for (const pin of others) parents.set(rootOf(pin), rootOf(first!))
    }
  }

  const groups = [...Map.groupBy([...parents.keys()], rootOf).values()]
  const nets = groups.filter((pins) => pins.length > 1).map((pins, id) => ({ id, pins }))
  const netOfPin = new Map(nets.flatMap(({ id, pins }) => pins.map((pin) => [pin, id] as const)))
  const pinsByPart = Map.groupBy(netOfPin.keys(), partIdOf)
  const parts = new Map(
    diagram.parts.map(({ id, type, attrs }) => [id, { type, attrs, pins: pinsByPart.get(id) ?? [] }]),
  )
  return { nets, netOfPin, parts, warnings }
}

export function peersOf({ nets, netOfPin }: Netlist, endpoint: string): string[] {
  return nets[netOfPin.get(endpoint) ?? -1]?.pins.filter((pin) => pin !== endpoint) ?? []
}

/** The type of the part that a pin belongs to. */
export const typeOf = ({ parts }: Netlist, pin: string): string =>
  parts.get(partIdOf(pin))?.type.toLowerCase() ?? ''

/** Follows wires and resistors in series, nearest first: a direct wire wins over a way through a resistor. */
export function traceToBoard(netlist: Netlist, startPin: string): TraceResult {
  const result: TraceResult = { ground: false, power: false, isPassive: true }
  const seenNets = new Set<number | undefined>()
  const queue = [{ pin: startPin, depth: 0 }]
  const partOf = (pin: string) => netlist.parts.get(partIdOf(pin)) ?? { type: '', pins: [] }

  for (const { pin, depth } of queue) {
    const net = netlist.netOfPin.get(pin)
    if (depth > MAX_RESISTORS_IN_SERIES || seenNets.has(net)) continue
    seenNets.add(net)
    const peers = peersOf(netlist, pin)
    const names = peers.filter((peer) => isBoardType(partOf(peer).type)).map(pinNameOf)
    const [ground, power] = [names.some(isGroundPinName), names.some(isSupplyPinName)]
    result.ground ||= ground
    result.power ||= power
    result.boardPin ??= names.map(findBoardPin).find(Boolean)?.name
    // No signal crosses a rail: one button's pull-down must not tie every grounded part to that button's pin.
    if (ground || power) continue
    const others = peers.map((peer) => typeOf(netlist, peer)).filter((type) => !isBoardType(type))
    result.isPassive &&= others.every((type) => PASSIVE_TYPES.includes(type))
    for (const { pins } of peers.map(partOf).filter(({ type }) => PASS_THROUGH_TYPES.includes(type))) {
      queue.push(...pins.map((next) => ({ pin: next, depth: depth + 1 })))
    }
  }
  return result
}

/**
 * The edits of a circuit. Each touches only the fields that it names and leaves the given document as it is: it
 * answers a new one, or the very same when it is refused or changes nothing.
 */
import { asNumber, asText } from '../json/coerce.ts'
import { isRecord } from '../json/isRecord.ts'
import { type Fields, fieldsOf } from '../json/jsonFields.ts'
import { type DiagramPart, normalizeConnection, partIdOf } from './diagram.ts'
import type { DiagramDoc } from './diagramDoc.ts'

export type EditOp =
  | { type: 'move'; id: string; left: number; top: number }
  | { type: 'rotate'; id: string; delta: number }
  | { type: 'remove'; ids: string[] }
  | { type: 'add'; part: DiagramPart }
  | { type: 'attr'; id: string; key: string; value: string }
  | { type: 'connect'; from: string; to: string; color: string }
  | { type: 'disconnect'; from: string; to: string }

export function applyDiagramEdit(doc: DiagramDoc, op: EditOp): DiagramDoc {
  switch (op.type) {
    case 'move':
      return changePart(doc, op.id, () => ({ left: Math.round(op.left), top: Math.round(op.top) }))
    case 'rotate':
      return changePart(doc, op.id, (part) => {
        const rotate = normalizeAngle(asNumber(part.rotate) + op.delta)
        return rotate === asNumber(part.rotate) ? {} : { rotate }
      })
    case 'attr':
      return changePart(doc, op.id, (part) => {
        const attrs = fieldsOf(part.attrs)
        return attrs[op.key] !== undefined && asText(attrs[op.key]) === op.value
          ? {}
          : { attrs: { ...attrs, [op.key]: op.value } }
      })
    case 'add':
      return doc.parts.map(idOf).includes(op.part.id) ? doc : { ...doc, parts: [...doc.parts, op.part] }
    case 'remove': {
      const parts = doc.parts.filter((part) => !op.ids.includes(idOf(part)))
      const connections = doc.connections.filter(
        (wire) => !endsOf(wire).some((end) => op.ids.includes(partIdOf(end))),
      )
      return parts.length === doc.parts.length ? doc : { ...doc, parts, connections }
    }
    case 'connect':
      if (op.from === op.to || indexOfWire(doc, op) >= 0) return doc
      return { ...doc, connections: [...doc.connections, [op.from, op.to, op.color, []]] }
    case 'disconnect': {
      const index = indexOfWire(doc, op)
      return index < 0 ? doc : { ...doc, connections: doc.connections.toSpliced(index, 1) }
    }
  }
}

/** "led1", "led2" and so on: the first that is free. */
export function uniquePartId(doc: DiagramDoc, type: string): string {
  const base = type.toLowerCase().replace(/^wokwi-|[^\w-]/g, '') || 'part'
  const taken = new Set(doc.parts.map(idOf))
  let number = 1
  while (taken.has(base + number)) number++
  return base + number
}

const normalizeAngle = (degrees: number) => ((Math.round(degrees) % 360) + 360) % 360

const idOf = (part: unknown) => asText(fieldsOf(part).id)

function endsOf(entry: unknown): string[] {
  const wire = normalizeConnection(entry)
  return wire ? [wire.from, wire.to] : []
}

/** In either direction. */
const indexOfWire = ({ connections }: DiagramDoc, { from, to }: { from: string; to: string }) =>
  connections.map(endsOf).findIndex(([a, b]) => (a === from && b === to) || (a === to && b === from))

function changePart(doc: DiagramDoc, id: string, changesTo: (part: Fields) => Fields): DiagramDoc {
  const index = doc.parts.findIndex((part) => idOf(part) === id)
  const part = doc.parts[index]
  if (!isRecord(part)) return doc
  const changes = changesTo(part)
  if (Object.entries(changes).every(([key, value]) => part[key] === value)) return doc
  return { ...doc, parts: doc.parts.with(index, { ...part, ...changes }) }
}

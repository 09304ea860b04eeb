import { expect, test } from 'vitest'
import { applyDiagramEdit, type EditOp, uniquePartId } from './diagramEdits.ts'

const led = { id: 'led1', type: 'wokwi-led', left: 1, top: 2, rotate: 450, hide: true, attrs: { gamma: 2 } }
const doc = {
  author: 'me',
  parts: [null, led, { id: 'r1', type: 'wokwi-resistor' }],
  connections: [['r1:2', 'led1:A', 'red', ['v5']], { from: 'gone:1', to: 'r1:1' }, 7],
}

test.each<[EditOp, object]>([
  [{ type: 'move', id: 'led1', left: 10.6, top: 2 }, { parts: doc.parts.with(1, { ...led, left: 11 }) }],
  [{ type: 'rotate', id: 'led1', delta: -180 }, { parts: doc.parts.with(1, { ...led, rotate: 270 }) }],
  [
    { type: 'attr', id: 'led1', key: 'color', value: '' },
    { parts: [null, { ...led, attrs: { gamma: 2, color: '' } }, doc.parts[2]] },
  ],
  [
    { type: 'remove', ids: ['led1'] },
    { parts: doc.parts.toSpliced(1, 1), connections: doc.connections.slice(1) },
  ],
  [{ type: 'disconnect', from: 'r1:1', to: 'gone:1' }, { connections: doc.connections.toSpliced(1, 1) }],
  [
    { type: 'connect', from: 'r1:1', to: 'led1:C', color: 'red' },
    { connections: [...doc.connections, ['r1:1', 'led1:C', 'red', []]] },
  ],
])('%j changes nothing else', (op, changes) => {
  expect(JSON.stringify(applyDiagramEdit(doc, op))).toBe(JSON.stringify({ ...doc, ...changes }))
})

test.each<EditOp>([
  { type: 'move', id: 'led1', left: 1, top: 2 },
  { type: 'rotate', id: 'r1', delta: 360 },
  { type: 'attr', id: 'led1', key: 'gamma', value: '2' },
  { type: 'remove', ids: ['gone'] },
  { type: 'add', part: { id: 'r1', type: 'x' } },
  { type: 'connect', from: 'led1:A', to: 'r1:2', color: 'red' },
])('%j is no edit', (op) => expect(applyDiagramEdit(doc, op)).toBe(doc))

test('a new part gets the first free id', () => {
  expect(['wokwi-led', 'Wokwi-HC-SR04', '?'].map((type) => uniquePartId(doc, type))).toEqual([
    'led2',
    'hc-sr041',
    'part1',
  ])
})

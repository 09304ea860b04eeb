import { expect, test } from 'vitest'
import { effectiveEvidence, nextEvidenceId, parseEvidence } from './evidence.ts'
import { parseBom, parseConstraints } from './hardware.ts'
import { inputsFingerprint } from './inputsFingerprint.ts'
import { EMPTY_SHAPE, parseShape } from './shape.ts'
import { EMPTY_SPEC, parseSpec, serializeSpec } from './spec.ts'

const LEGACY =
  '---\r\nconfirmed: true\r\ncriteria:\r\n  - id: "a"\r\n    text: blinks\r\n    verify: auto\r\n  - id: b\r\nother: 1\r\n  text: no\r\n---\r\n# Lamp\n'
const OWN_HEADER = '---\ntitle: Lamp\n---\n# Lamp'

test.each([
  [
    'an older project',
    LEGACY,
    '{"criteria":"x"}',
    { confirmed: true, criteria: [{ id: 'a', text: 'blinks', verify: 'auto' }], body: '# Lamp' },
  ],
  [
    'spec.json over the header',
    LEGACY,
    '{"confirmed":1,"criteria":[{"id":7,"text":" a \\n b ","verify":"AUTO"},{"id":"x"},null]}',
    { confirmed: false, criteria: [{ id: '7', text: 'a b', verify: 'manual' }], body: '# Lamp' },
  ],
  ["the user's own header", OWN_HEADER, '', { ...EMPTY_SPEC, body: OWN_HEADER }],
])('the spec of %s', (_, md, json, spec) => {
  expect(parseSpec(md, json)).toEqual(spec)
  expect(parseSpec(md, serializeSpec(parseSpec(md, json), 'now'))).toEqual(spec)
})

test.each(['', '{', 'null', '[1]', '{"items":3,"views":[null],"dims":{"w":0,"h":1,"d":1},"pins":[7]}'])(
  '%j reads as empty',
  (text) => {
    expect([parseShape(text), parseBom(text), parseConstraints(text)]).toEqual([
      EMPTY_SHAPE,
      [],
      { power: {}, pins: [], buses: [] },
    ])
  },
)

test('values are read as people write them', () => {
  expect(
    parseShape(JSON.stringify({ dims: { w: 40, h: '30', depth: 12 }, mesh: ' .\\design//case.stl' })),
  ).toMatchObject({ dims: { w: 40, h: 30, d: 12 }, mesh: 'design/case.stl' })
  expect(parseBom('{"items":[{"part":" a ","qty":"2.5"},{"part":"b","qty":0},{"part":" "}]}')).toEqual([
    { part: 'a', qty: 2.5, source: null },
    { part: 'b', qty: 1, source: null },
  ])
})

test('a broken line of evidence hides nothing and keeps its number; a withdrawal is final', () => {
  const lines = [
    '{"id":"ev-0001","covers":"c1"}',
    '',
    '{"id" : "ev-9999", oops',
    '{"id":"b","invalidates":"ev-0001"}',
    '{"invalidates":"b"}',
  ]
  const entries = parseEvidence(lines.join('\r\n'))
  expect(entries[0]).toEqual({ id: 'ev-0001' })
  expect(effectiveEvidence(entries)).toEqual([{ invalidates: 'b' }])
  expect(nextEvidenceId(lines)).toBe('ev-10000')
})

test('a fingerprint keeps its texts apart', () => {
  expect([inputsFingerprint([]), inputsFingerprint(['a'])]).toEqual(['fp:811c9dc5', 'fp:e40c292c'])
  expect(inputsFingerprint(['a', 'b'])).not.toBe(inputsFingerprint(['ab']))
})

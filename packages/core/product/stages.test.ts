import { expect, test } from 'vitest'
import type { EvidenceEntry, StageId } from './evidence.ts'
import { isPackageStale } from './hardwarePackage.ts'
import { type Product, parseProduct } from './Product.ts'
import { EMPTY_SHAPE } from './shape.ts'
import { computeStages, pickFocusStage } from './stages.ts'

const empty = parseProduct(() => '')
const criteria = ['c1', 'c2'].map((id) => ({ id, text: id, verify: 'auto' as const }))
const spec = { confirmed: true, body: '', criteria }
const shape = { ...EMPTY_SHAPE, model: 'a.scad', mesh: 'a.stl', views: [{ kind: 'iso', file: 'a.svg' }] }
const files = ['a.scad', 'a.stl', 'a.svg']
const part = { part: 'DHT22', qty: 1, status: 'confirmed', source: { url: 'https://example.com' } }
const softwareFiles = [{ path: 'firmware/a.ino', size: 1 }]
const proven = (...evidence: EvidenceEntry[]) => ({ spec, softwareFiles, evidence })
const built = { id: 'ev-1', stage: 'Software', result: 'pass' }
const compiled = { ...built, id: 'ev-3', by: 'system', source: 'compile' }
const brokenBuild = { ...compiled, id: 'ev-4', result: 'fail' }
const failed = { id: 'ev-2', stage: 'L5', result: 'fail' }
const both = { result: 'pass', covers: ['c1', 'c2', 'gone'] }
const claimed = { ...both, by: 'ai', fingerprint: 'a' }

const cases: [what: string, Partial<Product>, StageId, state: string, note?: string][] = [
  ['unconfirmed criteria', { spec: { ...spec, confirmed: false } }, 'idea', 'in_progress'],
  ['a mesh alone', { shape: { ...EMPTY_SHAPE, mesh: 'a.stl' }, files }, 'shape', 'not_started'],
  ['a shape that waits', { shape, files }, 'shape', 'in_progress', '1 个视图待确认'],
  [
    'confirmed without a mesh',
    { shape: { ...shape, mesh: null, confirmed: true }, files },
    'shape',
    'in_progress',
  ],
  ['a confirmed shape', { shape: { ...shape, confirmed: true }, files }, 'shape', 'done'],
  [
    'its files gone',
    { shape: { ...shape, confirmed: true }, files: ['a.stl'] },
    'shape',
    'blocked',
    'a.scad、a.svg',
  ],
  ['a confirmed part without a source', { bom: [part, { ...part, source: {} }] }, 'hardware', 'blocked'],
  ['one part pending', { bom: [part, { ...part, status: undefined }] }, 'hardware', 'in_progress'],
  ['a compile', proven(built), 'software', 'done'],
  ['a withdrawn compile', proven(built, { invalidates: 'ev-1' }), 'software', 'in_progress'],
  ['a later compile that failed', proven(built, brokenBuild), 'software', 'in_progress', '未通过'],
  ['one that passed again', proven(built, brokenBuild, compiled), 'software', 'done'],
  ['a source changed since', { ...proven(built), isBuildOld: true }, 'software', 'in_progress', '改动后'],
  ['a compile is no bring-up', proven({ ...built, covers: ['c1'] }), 'integration', 'not_started'],
  [
    'a simulated run',
    proven({ by: 'system', result: 'pass' }),
    'integration',
    'in_progress',
    '0/2 条验收条件；1 条',
  ],
  ['no conclusion', proven({ ...both, result: 'inconclusive' }), 'integration', 'in_progress', '0/2'],
  ['all covered', proven(both), 'integration', 'done', '2/2'],
  [
    'all covered before a change',
    { ...proven(claimed), firmwareFingerprint: 'b' },
    'integration',
    'done',
    '固件又改过',
  ],
  [
    'and once more after it',
    { ...proven(claimed, both), firmwareFingerprint: 'b' },
    'integration',
    'done',
    '2/2 条验收条件',
  ],
  [
    'all covered with another circuit',
    { ...proven({ ...claimed, circuit: 'x' }), circuitFingerprint: 'y' },
    'integration',
    'done',
    '电路又改过',
  ],
  [
    'and only a criterion that is gone was proven with another',
    { ...proven(both, { ...claimed, covers: ['gone2'], circuit: 'x' }), circuitFingerprint: 'y' },
    'integration',
    'done',
    '2/2 条验收条件',
  ],
  [
    'with this firmware and with this circuit, but never with both',
    {
      ...proven({ ...claimed, circuit: 'y' }, { ...claimed, id: 'ev-2', fingerprint: 'b', circuit: 'x' }),
      firmwareFingerprint: 'b',
      circuitFingerprint: 'y',
    },
    'integration',
    'done',
    '又改过',
  ],
  ['all covered, and a failure', proven(both, failed), 'integration', 'blocked'],
  ['the failure withdrawn', proven(both, failed, { invalidates: 'ev-2' }), 'integration', 'done'],
]
test.each(cases)('%s', (_, product, id, state, note = '') => {
  expect(computeStages({ ...empty, ...product })[id]).toEqual({
    id,
    state,
    note: expect.stringContaining(note),
  })
})

test('the focus is the stage asked for, else the first that is not done', () => {
  const stages = computeStages({ ...empty, spec })
  expect(['software', 'SOFTWARE'].map((asked) => pickFocusStage(stages, asked))).toEqual([
    'software',
    'shape',
  ])
})

test.each([
  ['{"inputsHash":"a","sourcesHash":"b"}', false],
  ['{"inputsHash":"a","sourcesHash":"x"}', true],
  ['{"inputsHash":"a","sourcesHash":"by time"}', false],
  ['{"inputsHash":"x"}', true],
  ['{"inputsHash":"a"}', false],
  ['{"inputsHash":"a","board":"a:b:uno"}', false],
  ['{"inputsHash":"a","board":""}', true],
  ['broken', false],
])('the manifest %s is stale: %s', (manifest, isStale) => {
  const digest = { inputsHash: 'a', sourcesHash: 'b', timedSourcesHash: 'by time', board: 'a:b:uno' }
  expect(isPackageStale(manifest, digest)).toBe(isStale)
})

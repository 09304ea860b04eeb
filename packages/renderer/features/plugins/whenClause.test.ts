import { expect, test } from 'vitest'
import { evaluateWhenClause, type WhenContext } from './whenClause.ts'

const cases: [clause: string | undefined, context: WhenContext, holds: boolean][] = [
  [undefined, {}, true],
  ['  ', {}, true],
  ['projectType == arduino || activeToolchain', { projectType: 'arduino' }, true],
  ['projectType == arduino || activeToolchain', { projectType: 'cpp', activeToolchain: 'sdcc' }, true],
  ['projectType == arduino || activeToolchain', { projectType: 'cpp', activeToolchain: null }, false],
  ['projectType != cpp && activeToolchain = sdcc', { projectType: 'node', activeToolchain: 'idf' }, false],
  ['!projectType == product', { projectType: 'product' }, false],
  ['!projectType == product', { projectType: 'arduino' }, true],
  ['!projectType == product', {}, false],
  ['! !projectType', { projectType: 'arduino' }, true],
  ["projectType = 'python'", { projectType: 'python' }, true],
  ['constructor', { projectType: 'python' }, false],
  ['!weather', { projectType: 'python' }, false],
]
test.each(cases)('%s in %j is %s', (clause, context, holds) => {
  expect(evaluateWhenClause(clause, context)).toBe(holds)
})

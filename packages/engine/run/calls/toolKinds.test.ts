import { expect, test } from 'vitest'
import { isActionProgress } from './toolKinds.ts'

test.each<[tool: string, command: string | undefined, isProgress: boolean]>([
  ['lsp_hover', undefined, false],
  ['skill', undefined, false],
  ['skill_add', undefined, true],
  ['plugin_avr_compile', undefined, true],
  ['terminal', undefined, false],
  ['terminal', 'pip list', false],
  ['terminal', 'npm install', true],
])('a success of %s %s is progress: %s', (tool, command, isProgress) => {
  expect(isActionProgress(tool, { command })).toBe(isProgress)
})

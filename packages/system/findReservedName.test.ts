import { expect, test, vi } from 'vitest'
import { findReservedName } from './findReservedName.ts'

test.each([
  ['src/aux.h', 'aux.h'],
  ['NUL', 'NUL'],
  ['src/notes.', 'notes.'],
  ['Blink?', 'Blink?'],
  ['src/auxiliary.h', undefined],
  ['.gitignore', undefined],
  ['com/port 1', undefined],
])('in %j Windows refuses %j, and other systems nothing', (path, name) => {
  const platform = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  expect(findReservedName(path)).toBe(name)
  platform.mockReturnValue('linux')
  expect(findReservedName(path)).toBeUndefined()
})

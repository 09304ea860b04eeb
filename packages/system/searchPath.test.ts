import { expect, test, vi } from 'vitest'
import { expandEnv, mergePath } from './searchPath.ts'

test('additions follow the entries that are there, each once whatever its case', () => {
  expect(mergePath('C:\\A; c:\\b;', 'C:\\B;;D:\\x;d:\\X;')).toBe('C:\\A;c:\\b;D:\\x')
})

test('only references to set variables are expanded', () => {
  vi.stubEnv('SDK_HOME', 'C:\\$&')
  expect(expandEnv('%SDK_HOME%\\bin;%NOT_SET_ANYWHERE%')).toBe('C:\\$&\\bin;%NOT_SET_ANYWHERE%')
})

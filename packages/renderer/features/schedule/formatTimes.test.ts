/*
 * Checks that a formatted date follows a change of language.
 */
import { expect, test, vi } from 'vitest'
import { preferences } from '../../base/state/preferences.ts'
import { formatDateTime } from './formatTimes.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

test('dates follow the language of the interface, also after it has changed', () => {
  preferences.setState({ language: 'en' })
  // Fills the cache of formats under the first language; were the locale not part of its key, the
  // last line would fail.
  formatDateTime(1, 'UTC')
  preferences.setState({ language: 'zh-CN' })
  expect(formatDateTime(Date.UTC(2026, 11, 29, 9), 'UTC')).toBe('2026/12/29 09:00')
})

import { expect, test, vi } from 'vitest'
import { preferences } from '../state/preferences.ts'
import { formatDateTime } from './formatDateTime.ts'

vi.mock('../bridge.ts', () => import('../testing/fakeBridge.ts'))

test('dates follow the language of the interface, also after it has changed', () => {
  preferences.setState({ language: 'en' })
  formatDateTime(1, 'UTC')
  preferences.setState({ language: 'zh-CN' })
  expect(formatDateTime(Date.UTC(2026, 11, 29, 9), 'UTC')).toBe('2026/12/29 09:00')
})

import { expect, test, vi } from 'vitest'
import { t } from '../../../base/i18n/text.ts'
import { describeLeftOvers, skippedFilesDetail } from './describeFileResults.ts'

vi.mock('../../../base/bridge.ts', () => import('../../../base/testing/fakeBridge.ts'))

test('a file that an undo had to leave as it is counts once, however often the turn had changed it', () => {
  const edited = { path: '/p/a.ino', reason: 'edited' }
  const skipped = [edited, edited, { path: '/p/b.h', reason: 'gone' }]
  expect(describeLeftOvers({ reverted: [], skipped }, t)).toBe(' · Skipped files (2): edited; gone')
  expect(skippedFilesDetail(skipped, t).split('\n')).toHaveLength(2)
})

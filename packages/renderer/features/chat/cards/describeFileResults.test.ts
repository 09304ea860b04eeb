/*
 * Checks the words for files that an undo left alone or took back in part, using the real
 * translations.
 */
import { expect, test, vi } from 'vitest'
import { t } from '../../../base/i18n/text.ts'
import { describeLeftOvers, leftOversDetail } from './describeFileResults.ts'

vi.mock('../../../base/bridge.ts', () => import('../../../base/testing/fakeBridge.ts'))

test('a file that an undo had to leave as it is counts once, however often the turn had changed it', () => {
  const edited = { path: '/p/a.ino', reason: 'edited' }
  // Three entries but two paths: the count is 2, and "edited" gets no number of its own because
  // both its entries are one file.
  const skipped = [edited, edited, { path: '/p/b.h', reason: 'gone' }]
  expect(describeLeftOvers({ reverted: [], skipped }, t)).toBe(' · Skipped files (2): edited; gone')
  expect(leftOversDetail({ reverted: [], skipped }, t).split('\n')).toHaveLength(2)
})

test('a file that was taken back only in part is named', () => {
  const reverted = [
    { path: '/p/whole.h', linesChanged: 1, skippedHunks: 0 },
    { path: '/p/part.h', linesChanged: 1, skippedHunks: 1 },
  ]
  expect(leftOversDetail({ reverted, skipped: [] }, t)).toBe('part.h: 1 change could not be located')
})

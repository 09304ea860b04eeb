import { expect, test } from 'vitest'
import { detectVisionPermission, extractAttachedPaths } from './selfCheck.ts'

test.each([
  ['你可以截图看看', true],
  ['You can take a Screenshot', true],
  ['可以改代码，但不要截图', false],
  ['Scan the screenshot', false],
  ['You may change anything', false],
])('leave to look at pictures in "%s": %s', (message, granted) => {
  expect(detectVisionPermission(message)).toBe(granted)
})

test('attached files are found in a message', () => {
  const message = '看 [图片: a.png]（路径: C:\\tmp\\a.png） 和 [PDF: b]（路径:/b.pdf） [图片: c]（路径: ）'
  expect(extractAttachedPaths(message)).toEqual(['C:\\tmp\\a.png', '/b.pdf'])
})

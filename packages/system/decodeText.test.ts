import { expect, test, vi } from 'vitest'
import { decodeText } from './decodeText.ts'
import { codePages } from './windows.ts'

vi.mock('./windows.ts', () => ({ codePages: vi.fn() }))

const [WESTERN, CHINESE] = [1252, 936]

test.each([
  ['an old German sketch', WESTERN, '66fc722064617320436166e9', 'für das Café', 'latin1'],
  ['a Chinese one', WESTERN, 'd6d0cec4', '中文', 'gbk'],
  ['a rare Chinese letter', CHINESE, '86b4', '喆', 'gbk'],
  ['an old French sketch, of which GBK would lose a letter', CHINESE, '436166e9', 'Café', 'latin1'],
])('Windows opens %s on a system of code page %i', (_what, ansi, hex, text, encoding) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  vi.mocked(codePages).mockReturnValue({ ansi, console: ansi })
  expect(decodeText(Buffer.from(hex, 'hex'))).toEqual({ text, encoding })
})

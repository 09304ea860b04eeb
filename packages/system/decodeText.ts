/** Reading a text file's bytes, whatever encoding they have. */
import { codePages } from './windows.ts'

export type Encoding = 'utf-8' | 'gbk' | 'latin1' | 'windows-1252'

/**
 * Such runs are GBK or its like. Read as Windows-1252, some of their bytes would no longer fit Latin-1, and a save
 * would write the garbled letters as UTF-8 for good.
 */
const NO_WESTERN_TEXT = /[\x80-\xff]{4}/

/** Everyday Chinese in GBK. An accented letter of a Western text seldom has a second one beside it. */
const COMMON_GBK_PAIR = /[\xa1-\xa9\xb0-\xf7][\xa1-\xfe]/g

const strictUtf8 = new TextDecoder('utf-8', { fatal: true })

/** Strict UTF-8 without its byte-order mark; else GBK when it looks like it, or may be on a Chinese Windows; else Windows-1252. */
export function decodeText(bytes: Uint8Array): { text: string; encoding: Encoding } {
  try {
    return { text: strictUtf8.decode(bytes), encoding: 'utf-8' }
  } catch {
    const byteForByte = Buffer.from(bytes).toString('latin1')
    const inGbk = new TextDecoder('gbk').decode(bytes)
    const isGbk =
      !/[\x80-\xff]/.test(byteForByte.replace(COMMON_GBK_PAIR, '')) ||
      (isChineseWindows() && !inGbk.includes('\ufffd'))
    if (isGbk) return { text: inGbk, encoding: 'gbk' }
    const text = NO_WESTERN_TEXT.test(byteForByte)
      ? byteForByte
      : new TextDecoder('windows-1252').decode(bytes)
    return { text, encoding: 'latin1' }
  }
}

const isChineseWindows = () => process.platform === 'win32' && codePages().ansi === 936

/** Reading a text file's bytes, whatever encoding they have. */
import { codePages } from './windows.ts'

/** Each is a name that `iconv-lite` knows, but the second: that is UTF-8 after a byte-order mark. */
export type Encoding = 'utf-8' | 'utf-8-marked' | 'utf-16le' | 'utf-16be' | 'gbk' | 'latin1' | 'windows-1252'

/**
 * Such runs are GBK or its like. Read as Windows-1252, some of their bytes would no longer fit Latin-1, and a save
 * would write the garbled letters as UTF-8 for good.
 */
const NO_WESTERN_TEXT = /[\x80-\xff]{4}/

/** Everyday Chinese in GBK. An accented letter of a Western text seldom has a second one beside it. */
const COMMON_GBK_PAIR = /[\xa1-\xa9\xb0-\xf7][\xa1-\xfe]/g

/**
 * Accented letters as they stand in Western words, and what begins a Spanish sentence. Two together, as in "Größe", "créé"
 * and "¿Él", could be one Chinese letter or sign: "0→off" has the bytes of "0¡úoff".
 */
const WESTERN_LETTERS = new RegExp(
  [
    /(?<=[a-z])[\xdf-\xff]{1,2}(?![\x80-\xff])/,
    /(?<![\x80-\xff])(?:[\xc0-\xff]|[\xdf-\xff]{2})(?=[a-z])/,
    /(?<![\w\x80-\xff])[\xa1\xbf](?:[ÁÉÍÑÓÚ](?=[a-z])|(?=[A-Z][a-z]))/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'g',
)

const strictUtf8 = new TextDecoder('utf-8', { fatal: true })

/**
 * Strict UTF-8, or what the byte-order mark says, which is left out; else GBK when it looks like it, or may be on a Chinese
 * Windows; else Windows-1252.
 */
export function decodeText(bytes: Uint8Array): { text: string; encoding: Encoding } {
  const utf16 = utf16Of(bytes)
  if (utf16) return { text: new TextDecoder(utf16).decode(bytes), encoding: utf16 }
  try {
    const text = strictUtf8.decode(bytes)
    const isMarked = [0xef, 0xbb, 0xbf].every((byte, index) => bytes[index] === byte)
    return { text, encoding: isMarked ? 'utf-8-marked' : 'utf-8' }
  } catch {
    const byteForByte = Buffer.from(bytes).toString('latin1')
    const inGbk = new TextDecoder('gbk').decode(bytes)
    const isMadeOf = (letters: RegExp) => !/[\x80-\xff]/.test(byteForByte.replace(letters, ''))
    const mayBeGbk = isMadeOf(COMMON_GBK_PAIR) || (isChineseWindows() && !inGbk.includes('\ufffd'))
    const isGbk = mayBeGbk && !isMadeOf(WESTERN_LETTERS)
    if (isGbk) return { text: inGbk, encoding: 'gbk' }
    const text = NO_WESTERN_TEXT.test(byteForByte)
      ? byteForByte
      : new TextDecoder('windows-1252').decode(bytes)
    return { text, encoding: 'latin1' }
  }
}

/** The beginning of a longer file, which may end within a letter. */
export function decodeBeginning(bytes: Uint8Array): string {
  const readings = [0, 1, 2, 3].map((cut) => decodeText(bytes.subarray(0, bytes.length - cut)))
  const inUtf8 = readings.find(({ encoding }) => encoding.startsWith('utf-8'))
  return (inUtf8 ?? readings.find(({ encoding }) => encoding !== 'latin1') ?? readings[0]!).text
}

/** Nothing for binary data. */
export function decodeIfText(bytes: Uint8Array): ReturnType<typeof decodeText> | undefined {
  if (bytes.includes(0) && !utf16Of(bytes)) return undefined
  const decoded = decodeText(bytes)
  return decoded.text.includes('\0') ? undefined : decoded
}

/** As Windows' own PowerShell writes with `>`. */
function utf16Of(bytes: Uint8Array): 'utf-16le' | 'utf-16be' | undefined {
  if (bytes.length % 2 === 1) return undefined
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le'
  return bytes[0] === 0xfe && bytes[1] === 0xff ? 'utf-16be' : undefined
}

const isChineseWindows = () => process.platform === 'win32' && codePages().ansi === 936

/** What `git diff` prints as text: names come in UTF-8, and the lines of each file as it is saved. */
import { isUtf8 } from 'node:buffer'
import { decodeText } from '@larkspan/system/decodeText.ts'

/** What stands before the first file, and the part of each file. */
export const readDiff = (bytes: Buffer): string[] =>
  bytes
    .toString('latin1')
    .split(/^(?=diff --git )/m)
    .map(decodePart)

/** Line by line where it is not all UTF-8: a file that was converted has both its encodings in it. */
function decodePart(part: string): string {
  const bytes = Buffer.from(part, 'latin1')
  if (isUtf8(bytes)) return bytes.toString()
  const lines = part.split(/(?<=\n)/).map((line) => Buffer.from(line, 'latin1'))
  // A last line without an end was cut, maybe within a letter.
  const legacyLines = lines.filter((line) => !isUtf8(line) && line.at(-1) === 0x0a)
  const { encoding } = decodeText(Buffer.concat(legacyLines))
  const decoder = new TextDecoder(encoding)
  // In GBK 郑伟 has the bytes of a Hebrew and a Greek letter in UTF-8. What is Chinese there lies beyond those.
  const isInUtf8 = (line: Buffer) =>
    isUtf8(line) && (encoding !== 'gbk' || /[\u0800-\uffff]/.test(line.toString()))
  return lines.map((line) => (isInUtf8(line) ? line.toString() : decoder.decode(line))).join('')
}

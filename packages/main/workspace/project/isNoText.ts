/** Some PDFs are made of letters alone, and what one says still does not stand in them. */
const OTHER_TOOLS_FILE = /\.(?:pdf|png|jpe?g|gif|webp|bmp)$/i
/** From a board that starts, or speaks at another speed, a log may hold as much rubbish as a packed file. */
const TEXT_BY_NAME = /\.(?:log|txt|csv)$/i
/** Some 9 % of what is packed or compiled. Without those of white space and colours. */
const CONTROL_CHARACTERS = /[\x01-\x08\x0e-\x1a\x1c-\x1f]/g
const JUDGED_CHARS = 20_000

/** Whether the file's decoded text tells nothing of what it says. */
export const isNoText = (path: string, text: string): boolean =>
  OTHER_TOOLS_FILE.test(path) || (!TEXT_BY_NAME.test(path) && looksBinary(text))

function looksBinary(text: string): boolean {
  if (!text.includes('\0')) return false
  const beginning = text.slice(0, JUDGED_CHARS).replaceAll('\0', '')
  return beginning.replace(CONTROL_CHARACTERS, '').length < beginning.length * 0.94
}

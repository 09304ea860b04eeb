import { asText } from '../json/coerce.ts'
import { cutText } from './cutText.ts'

/** The value's text with single blanks, cut to a length without a mark. */
export const oneLine = (value: unknown, maxLength = 300): string =>
  cutText(asText(value).replace(/\s+/g, ' ').trim(), maxLength)

/** The same, with an ellipsis after a cut. */
export function clip(value: unknown, maxLength: number): string {
  const line = oneLine(value, Infinity)
  return line.length > maxLength ? `${cutText(line, maxLength)}…` : line
}

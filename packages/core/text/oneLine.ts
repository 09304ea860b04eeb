import { asText } from '../json/coerce.ts'
import { cutText, cutWithEllipsis } from './cutText.ts'

/** The value's text with single blanks; with a length, it is cut to that without a mark. */
export const oneLine = (value: unknown, maxLength = Infinity): string =>
  cutText(asText(value).replace(/\s+/g, ' ').trim(), maxLength)

/** The same, with an ellipsis after a cut. */
export const clip = (value: unknown, maxLength: number): string => cutWithEllipsis(oneLine(value), maxLength)

import { randomInt } from 'node:crypto'

/** The time in base 36 and six random characters: ids that sort by age. */
export const timeId = (timeMs: number, separator = ''): string =>
  timeMs.toString(36) + separator + randomInt(36 ** 5, 36 ** 6).toString(36)

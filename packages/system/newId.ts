import { randomInt } from 'node:crypto'

/** The prefix, the time in base 36 and four random characters. */
export const newId = (prefix: string): string =>
  `${prefix}_${Date.now().toString(36)}${randomInt(36 ** 3, 36 ** 4).toString(36)}`

/*
 * Pins down numeric comparison of version parts, with missing or non-numeric ones as 0.
 */
import { expect, test } from 'vitest'
import { compareVersions } from './compareVersions.ts'

test.each([
  ['1.2', '1.10', -1],
  ['1.0', '1.0.0', 0],
  ['1.0.1', '1', 1],
  ['1.0.0-beta', '1.0.0', 0],
])('%s against %s', (a, b, order) => expect(compareVersions(a, b)).toBe(order))

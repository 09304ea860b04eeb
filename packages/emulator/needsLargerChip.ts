import { LAST_RAM_ADDRESS } from './Chip.ts'

/** The compiler's start-up code: clear r1 and SREG, load r28 and r29, and make them the stack pointer. */
const START_UP = [0x2411, 0xbe1f, 0xe0c0, 0xe0d0, 0xbfde, 0xbfcd]
const LOADS = [2, 3]
const CONSTANT_BITS = 0x0f0f

/**
 * A HEX file does not name its chip, but its stack begins where that chip's RAM ends. With the stack beyond this
 * chip's RAM, as a Mega's or a Leonardo's is, no function would ever return.
 */
export function needsLargerChip(flash: Uint8Array): boolean {
  const words = new Uint16Array(flash.buffer)
  const start = words.findIndex((_, at) =>
    START_UP.every(
      (word, step) => ((words[at + step] ?? 0) & (LOADS.includes(step) ? ~CONSTANT_BITS : ~0)) === word,
    ),
  )
  if (start < 0) return false
  const [low = 0, high = 0] = LOADS.map((step) => constantOf(words[start + step]!))
  return high * 256 + low > LAST_RAM_ADDRESS
}

const constantOf = (load: number) => ((load >> 4) & 0xf0) | (load & 0x0f)

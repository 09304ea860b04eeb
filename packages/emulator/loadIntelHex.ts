import { FLASH_BYTES } from './Chip.ts'

const [DATA, END, SEGMENT_BASE, LINEAR_BASE] = [0, 1, 2, 4]

/** The flash that an Intel HEX text describes; nothing when no byte of it lies inside. Checksums are not looked at. */
export function loadIntelHex(text: string): Uint8Array | undefined {
  const flash = new Uint8Array(FLASH_BYTES)
  let base = 0
  let isEmpty = true
  for (const line of text.split('\n').map((record) => record.trim())) {
    const field = (from: number, digits: number) => Number.parseInt(line.slice(from, from + digits), 16)
    const [count, address, type] = [field(1, 2), field(3, 4), field(7, 2)]
    if (!line.startsWith(':') || Number.isNaN(count + address + type)) continue
    if (type === END) break
    if (type === SEGMENT_BASE) base = (field(9, 4) || 0) * 16
    if (type === LINEAR_BASE) base = (field(9, 4) || 0) * 0x10000
    for (let index = 0; type === DATA && index < count; index++) {
      const byte = field(9 + 2 * index, 2)
      if (Number.isNaN(byte) || base + address + index >= FLASH_BYTES) break
      flash[base + address + index] = byte
      isEmpty = false
    }
  }
  return isEmpty ? undefined : flash
}

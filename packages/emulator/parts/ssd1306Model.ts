/** An OLED of 128 by 64 pixels on I2C. Contrast, scrolling and mirroring are heard and ignored. */
import { i2cAddressOf, type PartModel } from './PartModel.ts'

const [COLUMNS, PAGES] = [128, 8]
const FRAME_US = 33_000
const DATA_FOLLOWS = 0x40
const [HORIZONTAL, VERTICAL, PAGED] = [0, 1, 2]

/** The commands that take arguments, by how many. */
const COMMANDS_BY_ARGUMENTS = [
  [1, [0x20, 0x81, 0x8d, 0xa8, 0xd3, 0xd5, 0xd9, 0xda, 0xdb]],
  [2, [0x21, 0x22, 0xa3]],
  [5, [0x29, 0x2a]],
  [6, [0x26, 0x27]],
] as const
const ARGUMENT_COUNTS = new Map<number, number>(
  COMMANDS_BY_ARGUMENTS.flatMap(([count, codes]) => codes.map((code) => [code, count] as const)),
)

export const ssd1306Model: PartModel = ({ part, i2c, scheduler, publish }) => {
  if (!part.i2cReady) return
  const controller = new Controller()
  /** A transaction's first byte says what the others are. */
  let control: number | undefined
  let shown: Uint8Array | undefined

  i2c.add({
    address: i2cAddressOf(part),
    writeByte(byte) {
      if (control === undefined) control = byte
      else if (control & DATA_FOLLOWS) controller.write(byte)
      else controller.command(byte)
    },
    stop() {
      control = undefined
    },
  })
  scheduler.everyUs(FRAME_US, () => {
    const pixels = controller.frame()
    if (shown?.every((byte, index) => byte === pixels[index])) return
    shown = pixels
    publish({ kind: 'ssd1306', pixels })
  })
}

/** A position that steps through a window. */
class Counter {
  at = 0
  #first = 0
  #last: number

  constructor(size: number) {
    this.#last = size - 1
  }

  setWindow(first: number, last: number): void {
    this.#first = first
    this.#last = last
  }

  /** Answers whether it has passed the window's end and begun again. */
  step(): boolean {
    const wraps = this.at >= this.#last
    this.at = wraps ? this.#first : this.at + 1
    return wraps
  }
}

class Controller {
  readonly #memory = new Uint8Array(COLUMNS * PAGES)
  readonly #column = new Counter(COLUMNS)
  readonly #page = new Counter(PAGES)
  /** It outlives a transaction: common libraries send a command's arguments one by one. */
  readonly #unfinished: number[] = []
  #mode = PAGED
  #isOn = false
  #isAllLit = false
  #isInverse = false
  /** The memory's row at the top of the picture: a terminal scrolls by moving it. */
  #topRow = 0

  write(byte: number): void {
    const [column, page] = [this.#column, this.#page]
    this.#memory[page.at * COLUMNS + column.at] = byte
    const [inner, outer] = this.#mode === VERTICAL ? [page, column] : [column, page]
    if (this.#mode === PAGED) column.at = column.at + 1 < COLUMNS ? column.at + 1 : 0
    else if (inner.step()) outer.step()
  }

  command(byte: number): void {
    const bytes = this.#unfinished
    if (bytes.push(byte) <= (ARGUMENT_COUNTS.get(bytes[0]!) ?? 0)) return
    const [code = 0, first = 0, second = 0] = bytes.splice(0)
    const column = this.#column
    if (code < 0x10) column.at = (column.at & 0xf0) | code
    else if (code < 0x20) column.at = (column.at & 0x0f) | ((code & 0x0f) << 4)
    else if (code === 0x20) this.#setMode(Math.min(first & 3, PAGED))
    else if (code === 0x21) column.setWindow((column.at = first % COLUMNS), second % COLUMNS)
    else if (code === 0x22) this.#page.setWindow((this.#page.at = first % PAGES), second % PAGES)
    else if (code >= 0x40 && code <= 0x7f) this.#topRow = code - 0x40
    else if (code === 0xa4 || code === 0xa5) this.#isAllLit = code === 0xa5
    else if (code === 0xa6 || code === 0xa7) this.#isInverse = code === 0xa7
    else if (code === 0xae || code === 0xaf) this.#isOn = code === 0xaf
    else if (code >= 0xb0 && code <= 0xb7) this.#page.at = code % PAGES
  }

  frame(): Uint8Array {
    const [forced, flipped] = [this.#isAllLit ? 0xff : 0, this.#isInverse ? 0xff : 0]
    return this.#memory.map((_, at) => (this.#isOn ? this.#shownAt(at) | forced : 0) ^ flipped)
  }

  /** Eight rows of a column, which may lie in two pages. */
  #shownAt(at: number): number {
    const memory = this.#memory
    const upper = at + Math.floor(this.#topRow / 8) * COLUMNS
    const rows = memory[upper % memory.length]! | (memory[(upper + COLUMNS) % memory.length]! << 8)
    return (rows >> (this.#topRow % 8)) & 0xff
  }

  #setMode(mode: number) {
    this.#mode = mode
    if (mode !== HORIZONTAL) return
    this.#column.setWindow(0, COLUMNS - 1)
    this.#page.setWindow(0, PAGES - 1)
  }
}

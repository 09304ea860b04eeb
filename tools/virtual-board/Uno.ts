/** An Uno as its serial port sees it: opening the port resets it, the bootloader listens for a second, then the sketch runs. */
import { blankEeprom, FLASH_BYTES } from '@larkspan/emulator/Chip.ts'
import { Bootloader, SYNC } from './Bootloader.ts'
import { Firmware } from './Firmware.ts'
import type { Wire } from './Wire.ts'

const BOOT_WAIT_MS = 1_000
const ERASED = 0xff

export class Uno {
  readonly #flash = new Uint8Array(FLASH_BYTES).fill(ERASED)
  readonly #eeprom = blankEeprom()
  #running: Bootloader | Firmware | undefined
  #bootWaitEnds = 0
  #isPortOpen = false

  /** Starts the bootloader, which gives way to the sketch after `waitMs`, or when an upload has ended. */
  reset(waitMs = BOOT_WAIT_MS): void {
    this.#running = new Bootloader(this.#flash)
    this.#bootWaitEnds = performance.now() + waitMs
  }

  /** Lets the board live up to the present; call it every few milliseconds. */
  step(wire: Wire): void {
    const bytes = wire.read()
    const wasOpened = bytes !== null && !this.#isPortOpen
    this.#isPortOpen = bytes !== null
    const isUploading = this.#bootWaitEnds === Infinity
    // On a busy machine an uploader can be too late for the bootloader, so its greeting resets the board too.
    if (!isUploading && bytes?.subarray(0, SYNC.length).equals(SYNC)) this.reset(Infinity)
    else if (wasOpened) this.reset()
    const answer = this.#running?.receive(bytes ?? Buffer.alloc(0)) ?? []
    if (this.#isPortOpen && answer.length > 0) wire.write(answer)

    if (!(this.#running instanceof Bootloader)) return
    if (this.#running.isDone || !this.#isPortOpen || performance.now() > this.#bootWaitEnds)
      this.#startSketch()
  }

  #startSketch() {
    this.#bootWaitEnds = 0
    this.#running = this.#flash[1] === ERASED ? undefined : new Firmware(this.#flash, this.#eeprom)
  }
}

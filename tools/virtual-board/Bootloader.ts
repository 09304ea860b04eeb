/** What an Uno's bootloader understands of the STK500 protocol, which `avrdude` speaks to it. */

const GET_SYNC = 0x30
const GET_PARAMETER = 0x41
const SET_DEVICE = 0x42
const SET_DEVICE_EXTENDED = 0x45
const LEAVE = 0x51
const LOAD_ADDRESS = 0x55
const UNIVERSAL = 0x56
const WRITE_PAGE = 0x64
const READ_PAGE = 0x74
const READ_SIGNATURE = 0x75

const END_OF_COMMAND = 0x20
const IN_SYNC = 0x14
const OK = 0x10
const ATMEGA328P = [0x1e, 0x95, 0x0f]
/** Every parameter reads as this; below 1.11 as the version, `avrdude` would send shorter commands. */
const VERSION = 4

const ARGUMENT_BYTES: Record<number, number> = {
  [GET_PARAMETER]: 1,
  [SET_DEVICE]: 20,
  [SET_DEVICE_EXTENDED]: 5,
  [LOAD_ADDRESS]: 2,
  [UNIVERSAL]: 4,
  [READ_PAGE]: 3,
}

/** The bytes with which an uploader begins. */
export const SYNC = Buffer.from([GET_SYNC, END_OF_COMMAND])

export class Bootloader {
  /** The uploader has finished, or something came that is no command: the sketch is to run. */
  isDone = false
  readonly #flash: Uint8Array
  #input = Buffer.alloc(0)
  #address = 0

  constructor(flash: Uint8Array) {
    this.#flash = flash
  }

  /** Takes bytes of the uploader, and answers every command that they complete. */
  receive(bytes: Buffer): number[] {
    const answer: number[] = []
    this.#input = Buffer.concat([this.#input, bytes])
    for (
      let end = this.#endOfCommand();
      end < this.#input.length && !this.isDone;
      end = this.#endOfCommand()
    ) {
      if (this.#input[end] !== END_OF_COMMAND) this.isDone = true
      else answer.push(IN_SYNC, ...this.#execute(this.#input[0]!, this.#input.subarray(1, end)), OK)
      this.#input = this.#input.subarray(end + 1)
    }
    return answer
  }

  #endOfCommand(): number {
    const command = this.#input[0] ?? 0
    if (command !== WRITE_PAGE) return 1 + (ARGUMENT_BYTES[command] ?? 0)
    return this.#input.length < 3 ? Infinity : 4 + this.#input.readUInt16BE(1)
  }

  #execute(command: number, args: Buffer): Iterable<number> {
    switch (command) {
      case GET_PARAMETER:
        return [VERSION]
      case UNIVERSAL:
        return [0]
      case READ_SIGNATURE:
        return ATMEGA328P
      case READ_PAGE:
        return this.#flash.subarray(this.#address, this.#address + args.readUInt16BE(0))
      case LOAD_ADDRESS:
        this.#address = args.readUInt16LE(0) * 2
        break
      case WRITE_PAGE:
        this.#flash.subarray(this.#address).set(args.subarray(3))
        break
      case LEAVE:
        this.isDone = true
    }
    return []
  }
}

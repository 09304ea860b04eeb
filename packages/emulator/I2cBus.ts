import type { AVRTWI, TWIEventHandler } from 'avr8js'

/** A device that only listens: it acknowledges every byte, and a read from it finds the bus idle. */
export interface I2cDevice {
  address: number
  writeByte(byte: number): void
  stop?(): void
}

const IDLE_BYTE = 0xff

/** Routes the chip's I2C traffic to the devices at its address; an address without one is not acknowledged. */
export class I2cBus implements TWIEventHandler {
  readonly #twi: AVRTWI
  readonly #devices: I2cDevice[] = []
  #active: I2cDevice[] = []

  constructor(twi: AVRTWI) {
    this.#twi = twi
    twi.eventHandler = this
  }

  add(device: I2cDevice): void {
    this.#devices.push(device)
  }

  start(): void {
    this.#active = []
    this.#twi.completeStart()
  }

  connectToSlave(address: number): void {
    this.#active = this.#devices.filter((device) => device.address === address)
    this.#twi.completeConnect(this.#active.length > 0)
  }

  writeByte(byte: number): void {
    for (const device of this.#active) device.writeByte(byte)
    this.#twi.completeWrite(this.#active.length > 0)
  }

  readByte(): void {
    this.#twi.completeRead(IDLE_BYTE)
  }

  stop(): void {
    for (const device of this.#active.splice(0)) device.stop?.()
    this.#twi.completeStop()
  }
}

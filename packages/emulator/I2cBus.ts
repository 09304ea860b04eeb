import type { AVRTWI, TWIEventHandler } from 'avr8js'
import type { DeviceScheduler } from './DeviceScheduler.ts'

/** A device that only listens: it acknowledges every byte, and a read from it finds the bus idle. */
export interface I2cDevice {
  address: number
  writeByte(byte: number): void
  stop?(): void
}

const IDLE_BYTE = 0xff
/** Whoever calls more addresses than these in this time looks for whatever there is. */
const [MOST_MEANT, MEANT_WITHIN_US] = [3, 500_000]

/** Routes the chip's I2C traffic to the devices at its address; an address without one is not acknowledged. */
export class I2cBus implements TWIEventHandler {
  /** Where the firmware means a part and none answers. Known a moment after its first such call. */
  unanswered: number[] = []
  /** Bytes that a device has taken. */
  heard = 0
  readonly #twi: AVRTWI
  readonly #scheduler: DeviceScheduler
  readonly #devices: I2cDevice[] = []
  readonly #missed = new Set<number>()
  readonly #called = new Set<I2cDevice>()
  #active: I2cDevice[] = []

  constructor(twi: AVRTWI, scheduler: DeviceScheduler) {
    this.#twi = twi
    this.#scheduler = scheduler
    twi.eventHandler = this
  }

  add(device: I2cDevice): void {
    this.#devices.push(device)
  }

  /** Devices that no call has reached: with `unanswered`, the firmware means one and has its address wrong. */
  get hasUncalled(): boolean {
    return this.#devices.some((device) => !this.#called.has(device))
  }

  start(): void {
    this.#active = []
    this.#twi.completeStart()
  }

  connectToSlave(address: number): void {
    this.#active = this.#devices.filter((device) => device.address === address)
    if (this.#active.length === 0) this.#miss(address)
    for (const device of this.#active) this.#called.add(device)
    this.#twi.completeConnect(this.#active.length > 0)
  }

  writeByte(byte: number): void {
    for (const device of this.#active) device.writeByte(byte)
    if (this.#active.length > 0) this.heard++
    this.#twi.completeWrite(this.#active.length > 0)
  }

  readByte(): void {
    this.#twi.completeRead(IDLE_BYTE)
  }

  stop(): void {
    for (const device of this.#active.splice(0)) device.stop?.()
    this.#twi.completeStop()
  }

  #miss(address: number) {
    if (this.#missed.size === 0) {
      this.#scheduler.afterUs(MEANT_WITHIN_US, () => {
        if (this.#missed.size <= MOST_MEANT) this.unanswered = [...this.#missed]
      })
    }
    this.#missed.add(address)
  }
}

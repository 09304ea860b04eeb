/** A sketch running on an emulated ATmega328P, at the speed of the real one. */
import * as avr from 'avr8js'

const CLOCK_HZ = 16e6
const RAM_BYTES = 2048
/** On a busy machine the board runs slow, and does not try to catch up. */
const LONGEST_STEP_MS = 20

export class Firmware {
  readonly #cpu: avr.CPU
  readonly #usart: avr.AVRUSART
  readonly #received: number[] = []
  readonly #sent: number[] = []
  #ranUntil = performance.now()

  constructor(flash: Uint8Array, eeprom: avr.EEPROMBackend) {
    const cpu = new avr.CPU(new Uint16Array(flash.slice().buffer), RAM_BYTES)
    for (const port of [avr.portBConfig, avr.portCConfig, avr.portDConfig]) new avr.AVRIOPort(cpu, port)
    for (const timer of [avr.timer0Config, avr.timer1Config, avr.timer2Config]) new avr.AVRTimer(cpu, timer)
    // Nothing is wired to these, but a sketch that uses one would wait for it for ever.
    new avr.AVRADC(cpu, avr.adcConfig)
    new avr.AVRTWI(cpu, avr.twiConfig, CLOCK_HZ)
    new avr.AVRSPI(cpu, avr.spiConfig, CLOCK_HZ)
    new avr.AVREEPROM(cpu, eeprom)
    this.#cpu = cpu
    this.#usart = new avr.AVRUSART(cpu, avr.usart0Config, CLOCK_HZ)
    this.#usart.onByteTransmit = (byte) => this.#sent.push(byte)
    keepUnreadByte(cpu, this.#usart)
  }

  /** Takes bytes for its serial port, runs up to the present, and answers what it has sent. */
  receive(bytes: Buffer): number[] {
    this.#received.push(...bytes)
    const now = performance.now()
    const cpu = this.#cpu
    const goal = cpu.cycles + (Math.min(now - this.#ranUntil, LONGEST_STEP_MS) * CLOCK_HZ) / 1000
    this.#ranUntil = now
    while (cpu.cycles < goal) {
      avr.avrInstruction(cpu)
      cpu.tick()
      if (this.#received.length > 0) this.#feed()
    }
    return this.#sent.splice(0)
  }

  #feed() {
    if (this.#usart.writeByte(this.#received[0]!)) this.#received.shift()
  }
}

/** The emulator forgets a received byte when a control register is written, which every `Serial.print` does. */
function keepUnreadByte(cpu: avr.CPU, usart: avr.AVRUSART): void {
  const received = usart['RXC']
  for (const register of [avr.usart0Config.UCSRA, avr.usart0Config.UCSRB]) {
    const write = cpu.writeHooks[register]!
    cpu.writeHooks[register] = (...args) => {
      const isUnread = cpu.data[received.flagRegister]! & received.flagMask
      const isHandled = write(...args)
      if (isUnread && usart.rxEnable) cpu.setInterruptFlag(received)
      return isHandled
    }
  }
}

/** An ATmega328P at 16 MHz with its peripherals. */
import * as avr from 'avr8js'
import { runInstructions } from './runInstructions.ts'

export const CLOCK_HZ = 16e6
export const FLASH_BYTES = 32 * 1024
const RAM_BYTES = 2048
/** The registers take the first 256 addresses. */
export const LAST_RAM_ADDRESS = 256 + RAM_BYTES - 1
const EEPROM_BYTES = 1024

/** It outlives a reset, so whoever makes chips keeps it. */
export type Eeprom = avr.EEPROMBackend
export const blankEeprom = (): Eeprom => new avr.EEPROMMemoryBackend(EEPROM_BYTES)

export class Chip {
  readonly cpu: avr.CPU
  readonly ports: Record<'B' | 'C' | 'D', avr.AVRIOPort>
  readonly adc: avr.AVRADC
  readonly twi: avr.AVRTWI
  readonly #usart: avr.AVRUSART
  readonly #sent: number[] = []
  /** The next byte is the last. */
  #waiting: number[] = []

  constructor(flash: Uint8Array, eeprom: Eeprom) {
    const cpu = new avr.CPU(new Uint16Array(flash.slice().buffer), RAM_BYTES)
    this.cpu = cpu
    this.ports = {
      B: new avr.AVRIOPort(cpu, avr.portBConfig),
      C: new avr.AVRIOPort(cpu, avr.portCConfig),
      D: new avr.AVRIOPort(cpu, avr.portDConfig),
    }
    for (const timer of [avr.timer0Config, avr.timer1Config, avr.timer2Config]) new avr.AVRTimer(cpu, timer)
    this.adc = new avr.AVRADC(cpu, avr.adcConfig)
    this.adc.channelValues.fill(0)
    this.twi = new avr.AVRTWI(cpu, avr.twiConfig, CLOCK_HZ)
    // Nothing is wired to it, but a sketch that uses it would wait for ever.
    new avr.AVRSPI(cpu, avr.spiConfig, CLOCK_HZ)
    new avr.AVREEPROM(cpu, eeprom)
    this.#usart = new avr.AVRUSART(cpu, avr.usart0Config, CLOCK_HZ)
    this.#usart.onByteTransmit = (byte) => this.#sent.push(byte)
    this.#usart.onRxComplete = () => this.#offerByte()
    keepUnreadByte(cpu, this.#usart)
  }

  /** Executes that many instructions and answers what the serial port has sent meanwhile. */
  run(instructions: number): number[] {
    runInstructions(this.cpu, instructions)
    this.#offerByte()
    return this.#sent.splice(0)
  }

  /** The bytes arrive at the port's baud rate; they wait for as long as the firmware keeps its receiver off. */
  sendSerial(bytes: Uint8Array): void {
    if (bytes.length > 0) this.#waiting = [...bytes].reverse().concat(this.#waiting)
    this.#offerByte()
  }

  #offerByte() {
    const next = this.#waiting.at(-1)
    if (next !== undefined && this.#usart.writeByte(next)) this.#waiting.pop()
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

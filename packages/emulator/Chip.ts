/** An ATmega328P at 16 MHz with its peripherals. */
import * as avr from 'avr8js'
import { runInstructions } from './runInstructions.ts'

export const CLOCK_HZ = 16e6
export const FLASH_BYTES = 32 * 1024
const RAM_BYTES = 2048
/** The registers take the first 256 addresses. */
export const LAST_RAM_ADDRESS = 256 + RAM_BYTES - 1
const EEPROM_BYTES = 1024
/** From a reset to the first instruction, as the Uno's fuses have it. */
const START_UP_CYCLES = 0.065 * CLOCK_HZ

/** It outlives a reset, so whoever makes chips keeps it. */
export type Eeprom = avr.EEPROMBackend
export const blankEeprom = (): Eeprom => new avr.EEPROMMemoryBackend(EEPROM_BYTES)

const SREG = 0x5f
/**
 * Those that decide what the pins give out: their levels and directions, and the timers that override them. Besides,
 * those by which the old run would interrupt the new one.
 */
const CLEARED_BY_RESET = [
  SREG,
  ...[avr.timer0Config, avr.timer1Config, avr.timer2Config].flatMap(
    // The high byte of a long counter is written first.
    ({ TCCRA, TCCRB, TCNT, TIMSK }) => [TCCRA, TCCRB, TCNT + 1, TCNT, TIMSK],
  ),
  ...[avr.portBConfig, avr.portCConfig, avr.portDConfig].flatMap(({ PORT, DDR }) => [PORT, DDR]),
  avr.usart0Config.UCSRB,
  avr.twiConfig.TWCR,
]
/** What must be written to the watchdog's register before it lets itself be switched off. */
const WATCHDOG_CHANGE = 0x18

export class Chip {
  readonly cpu: avr.CPU
  readonly ports: Record<'B' | 'C' | 'D', avr.AVRIOPort>
  readonly adc: avr.AVRADC
  readonly twi: avr.AVRTWI
  readonly #usart: avr.AVRUSART
  readonly #sent: number[] = []
  #isHeldInReset = false
  /** The next byte is the last. */
  #waiting: number[] = []

  constructor(flash: Uint8Array, eeprom: Eeprom) {
    const cpu = new Cpu(new Uint16Array(flash.slice().buffer), RAM_BYTES)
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
    new avr.AVRWatchdog(cpu, avr.watchdogConfig, new avr.AVRClock(cpu, CLOCK_HZ))
    this.#usart = new avr.AVRUSART(cpu, avr.usart0Config, CLOCK_HZ)
    // The library sends also for a sketch that has forgotten `Serial.begin`.
    this.#usart.onByteTransmit = (byte) => this.#usart.txEnable && this.#sent.push(byte)
    this.#usart.onRxComplete = () => this.#offerByte()
    keepSerialFlags(cpu, this.#usart)
  }

  /** Executes that many instructions and answers what the serial port has sent meanwhile. */
  run(instructions: number): number[] {
    if (this.#isHeldInReset) this.#standStill(instructions)
    else runInstructions(this.cpu, instructions)
    this.#offerByte()
    return this.#sent.splice(0)
  }

  /** For as long as its reset pin is held low the chip stands still. Then the sketch begins anew. */
  holdInReset(isHeld: boolean): void {
    if (isHeld && !this.#isHeldInReset) this.cpu.reset()
    this.#isHeldInReset = isHeld
  }

  get isSerialOn(): boolean {
    return this.#usart.txEnable
  }

  /** The bytes arrive at the port's baud rate; they wait for as long as the firmware keeps its receiver off. */
  sendSerial(bytes: Uint8Array): void {
    if (bytes.length > 0) this.#waiting = [...bytes].reverse().concat(this.#waiting)
    this.#offerByte()
  }

  /** What is wired to it goes on. */
  #standStill(cycles: number) {
    for (let done = 0; done < cycles; done++) {
      this.cpu.cycles++
      this.cpu.tick()
    }
  }

  #offerByte() {
    const next = this.#waiting.at(-1)
    if (next !== undefined && this.#usart.writeByte(next)) this.#waiting.pop()
  }
}

/** The emulator's own reset leaves the registers as they were, and forgets what the parts have planned. */
class Cpu extends avr.CPU {
  override reset(): void {
    const planned = this['nextClockEvent']
    super.reset()
    this['nextClockEvent'] = planned
    for (const register of CLEARED_BY_RESET) this.writeData(register, 0)
    for (const value of [WATCHDOG_CHANGE, 0]) this.writeData(avr.watchdogConfig.WDTCSR, value)
    // A byte that is being sent, or a measurement, is over before the sketch begins anew.
    if (this.cycles > 0) this.cycles += START_UP_CYCLES
  }
}

/**
 * When a control register is written, the emulator forgets a received byte and that there is room for one to send.
 * Every `Serial.print` writes one, and so does a second `Serial.begin`.
 */
function keepSerialFlags(cpu: avr.CPU, usart: avr.AVRUSART): void {
  const [received, roomToSend] = [usart['RXC'], usart['UDRE']]
  const isSet = ({ flagRegister, flagMask }: typeof received) => (cpu.data[flagRegister]! & flagMask) !== 0
  for (const register of [avr.usart0Config.UCSRA, avr.usart0Config.UCSRB]) {
    const write = cpu.writeHooks[register]!
    cpu.writeHooks[register] = (...args) => {
      const [isUnread, hasRoom] = [isSet(received), isSet(roomToSend)]
      const isHandled = write(...args)
      if (isUnread && usart.rxEnable) cpu.setInterruptFlag(received)
      if (hasRoom) cpu.setInterruptFlag(roomToSend)
      return isHandled
    }
  }
}

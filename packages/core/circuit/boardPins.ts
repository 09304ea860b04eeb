/** The boards that can be simulated, and their pins: which port bit each one is, and which are analog inputs. */

export interface BoardPin {
  name: string
  port: 'B' | 'C' | 'D'
  bit: number
  /** The ADC channel. */
  analog?: number
}

export const SUPPLY_VOLTS = 5
export const DEFAULT_BOARD = 'wokwi-arduino-uno'

const bits = (count: number) => Array.from({ length: count }, (_, bit) => bit)

export const BOARD_PIN_DEFS: BoardPin[] = [
  ...bits(8).map((bit): BoardPin => ({ name: `${bit}`, port: 'D', bit })),
  ...bits(6).map((bit): BoardPin => ({ name: `${8 + bit}`, port: 'B', bit })),
  ...bits(6).map((bit): BoardPin => ({ name: `A${bit}`, port: 'C', bit, analog: bit })),
]

/** As the Arduino CLI calls them. They have the same chip, so what is built for one runs on the other. */
export const SIMULATED_BOARDS: Record<string, string> = {
  [DEFAULT_BOARD]: 'arduino:avr:uno',
  'wokwi-arduino-nano': 'arduino:avr:nano',
}

const SUPPLY_PINS = ['5V', '3V3', '3.3V', 'VIN', 'IOREF', 'AREF']

export const isBoardType = (type: string): boolean => /^wokwi-(arduino|esp32|stm32|raspberry-pi)/.test(type)
export const isSimulatedBoard = (type: string): boolean => type in SIMULATED_BOARDS

/** "13", "d13" and "13.2" are the same pin. */
export function findBoardPin(pinName: string): BoardPin | undefined {
  const wanted = plainName(pinName).replace(/^D(?=\d+$)/, '')
  return BOARD_PIN_DEFS.find(({ name }) => name === wanted)
}

export const isGroundPinName = (pinName: string): boolean => /^GND/i.test(pinName)
export const isSupplyPinName = (pinName: string): boolean => SUPPLY_PINS.includes(plainName(pinName))
export const isReferencePinName = (pinName: string): boolean => plainName(pinName) === 'AREF'
export const isResetPinName = (pinName: string): boolean => plainName(pinName) === 'RESET'
export const supplyVoltsOf = (pinName: string): number => (/^3/.test(plainName(pinName)) ? 3.3 : SUPPLY_VOLTS)

/** A pin that a board offers twice is numbered the second time: the Uno's SDA header is "A4.2". */
const plainName = (pinName: string) =>
  pinName
    .trim()
    .toUpperCase()
    .replace(/\.\d+$/, '')

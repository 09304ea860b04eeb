import { onPulse } from './onPulse.ts'
import { inRangeOf, numberAttr, type PartModel } from './PartModel.ts'

const SHORTEST_START_US = 800
const ANSWER_AFTER_US = 30
/** Lengths of the line's levels, low and high by turns. */
const GREETING_US = [80, 80]
const [ZERO_US, ONE_US] = [
  [50, 27],
  [50, 70],
]
const LAST_LOW_US = 50

/** Answers a long low on its data line with humidity, temperature and their checksum. */
export const dht22Model: PartModel = (context) => {
  const { part, pin, scheduler, publish } = context
  const { boardPin } = part.pins.SDA!
  if (!boardPin) return
  let reading = { temperature: numberAttr(part, 'temperature'), humidity: numberAttr(part, 'humidity') }
  let isAnswering = false

  // The module has a pull-up of its own, and some libraries count on it.
  pin.drive(boardPin, true, part.id)
  publish({ kind: 'dht22', ...reading })
  onPulse(context, boardPin, 'low', (lengthUs) => {
    if (lengthUs < SHORTEST_START_US || isAnswering) return
    isAnswering = true
    const lengths = [ANSWER_AFTER_US, ...GREETING_US, ...frameOf(reading).flatMap(lengthsOfByte), LAST_LOW_US]
    let atUs = 0
    for (const [index, length] of lengths.entries()) {
      atUs += length
      scheduler.afterUs(atUs, () => pin.drive(boardPin, index % 2 === 1, part.id))
    }
    scheduler.afterUs(atUs, () => (isAnswering = false))
  })

  return ({ temperature = reading.temperature, humidity = reading.humidity }) => {
    reading = {
      temperature: inRangeOf(part, 'temperature', temperature),
      humidity: inRangeOf(part, 'humidity', humidity),
    }
    publish({ kind: 'dht22', ...reading })
  }
}

function frameOf({ temperature, humidity }: { temperature: number; humidity: number }): number[] {
  const tenths = Math.round(temperature * 10)
  const words = [Math.round(humidity * 10), tenths < 0 ? 0x8000 - tenths : tenths]
  const bytes = words.flatMap((word) => [word >> 8, word & 0xff])
  return [...bytes, bytes.reduce((sum, byte) => sum + byte) & 0xff]
}

const lengthsOfByte = (byte: number) =>
  [7, 6, 5, 4, 3, 2, 1, 0].flatMap((bit) => (byte & (1 << bit) ? ONE_US : ZERO_US))

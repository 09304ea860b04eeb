import { onPulse } from './onPulse.ts'
import type { PartModel } from './PartModel.ts'

const [AT_0_DEGREES_US, AT_180_DEGREES_US] = [544, 2400]
const [SHORTEST_US, LONGEST_US] = [300, 3000]
const VISIBLE_DEGREES = 0.5

/** Turns to the angle that the length of its last pulse stands for. */
export const servoModel: PartModel = (context) => {
  const { boardPin } = context.part.pins.PWM!
  if (!boardPin) return
  let shown = -Infinity
  onPulse(context, boardPin, 'high', (lengthUs) => {
    if (lengthUs < SHORTEST_US || lengthUs > LONGEST_US) return
    const share = (lengthUs - AT_0_DEGREES_US) / (AT_180_DEGREES_US - AT_0_DEGREES_US)
    const angle = 180 * Math.min(1, Math.max(0, share))
    if (Math.abs(angle - shown) < VISIBLE_DEGREES) return
    shown = angle
    context.publish({ kind: 'servo', angle })
  })
}

import { onPulse } from './onPulse.ts'
import { inRangeOf, numberAttr, type PartModel } from './PartModel.ts'

const SHORTEST_TRIGGER_US = 2
const ECHO_DELAY_US = 200
const ECHO_US_PER_CM = 58

/** The ultrasonic sensor: answers a trigger with an echo as long as the sound's way. */
export const hcsr04Model: PartModel = (context) => {
  const { part, pin, scheduler, publish } = context
  const [trigger, echo] = [part.pins.TRIG!.boardPin, part.pins.ECHO!.boardPin]
  if (!trigger || !echo) return
  let state = { distance: 0, busy: false }
  function show(change: Partial<typeof state>) {
    state = { ...state, ...change }
    publish({ kind: 'hcsr04', ...state })
  }

  show({ distance: Math.round(numberAttr(part, 'distance')) })
  pin.drive(echo, false, part.id)
  onPulse(context, trigger, 'high', (lengthUs) => {
    if (lengthUs < SHORTEST_TRIGGER_US || state.busy) return
    show({ busy: true })
    scheduler.afterUs(ECHO_DELAY_US, () => pin.drive(echo, true, part.id))
    scheduler.afterUs(ECHO_DELAY_US + state.distance * ECHO_US_PER_CM, () => {
      pin.drive(echo, false, part.id)
      show({ busy: false })
    })
  })
  return ({ distance = state.distance }) =>
    show({ distance: Math.round(inRangeOf(part, 'distance', distance)) })
}

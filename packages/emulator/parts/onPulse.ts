import type { ModelContext } from './PartModel.ts'

/** Tells the length of each pulse to that level which the firmware began, at the moment it ends. */
export function onPulse(
  { pin, scheduler }: ModelContext,
  boardPin: string,
  level: 'high' | 'low',
  listener: (lengthUs: number) => void,
): void {
  let beganAtUs: number | undefined
  pin.onEdge(boardPin, (isHigh, byChip) => {
    const ended = beganAtUs
    beganAtUs = byChip && isHigh === (level === 'high') ? scheduler.nowUs : undefined
    if (ended !== undefined) listener(scheduler.nowUs - ended)
  })
}

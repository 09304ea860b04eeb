/** Which of the composer's optional controls give way in a narrow column. Widths are in pixels. */

const GAP = 8
const ATTACH_BUTTONS = 2 * 22
const SEND = 28
/** The gaps between the controls that always stay. */
const FIXED_GAPS = 4 * GAP
const MIN_MODEL = 96
const MAX_FILE_NAME = 180

export type OptionalControl = 'mode' | 'thinking' | 'voice' | 'fileName'

/** Answers those that are hidden. A control of no width is not there in any case. */
export function fitComposerControls(
  available: number,
  widths: { fileName: number; model: number; hasThinking: boolean },
): OptionalControl[] {
  const inOrderOfLeaving: [OptionalControl, number][] = [
    ['mode', 72 + GAP],
    ['thinking', widths.hasThinking ? 32 + GAP : 0],
    ['voice', 32 + GAP],
    ['fileName', Math.min(widths.fileName, MAX_FILE_NAME) + GAP],
  ]
  const staying = ATTACH_BUTTONS + Math.max(MIN_MODEL, widths.model) + SEND + FIXED_GAPS
  const neededFrom = (first: number) =>
    inOrderOfLeaving.slice(first).reduce((sum, [, width]) => sum + width, staying)
  return inOrderOfLeaving.filter((_, place) => neededFrom(place) > available).map(([control]) => control)
}

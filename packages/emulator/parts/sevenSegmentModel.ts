import { isCommonCathode, levelAt, numberAttr, type PartModel } from './PartModel.ts'

const SEGMENTS = ['A', 'B', 'C', 'D', 'E', 'F', 'G', 'DP']

/** A digit keeps what it showed when it was last selected, so a multiplexed display stands still. */
export const sevenSegmentModel: PartModel = (context) => {
  const { part, pin, publish } = context
  const digits = Math.round(numberAttr(part, 'digits'))
  const selects =
    digits === 1
      ? [['COM.1', 'COM.2', 'COM']]
      : Array.from({ length: digits }, (_, digit) => [`DIG${digit + 1}`])
  const watched = new Set(
    [...SEGMENTS, ...selects.flat(), 'CLN'].flatMap((name) => part.pins[name]!.boardPin ?? []),
  )
  if (watched.size === 0) return

  const litLevel = isCommonCathode(part)
  const isLit = (name: string) =>
    part.pins[name]!.boardPin !== undefined && levelAt(context, name) === litLevel
  const isSelecting = (name: string) => levelAt(context, name) === !litLevel
  let shown = { values: new Array<number>(digits * SEGMENTS.length).fill(0), colon: false }

  function update() {
    const lit = SEGMENTS.map((name) => Number(isLit(name)))
    const values = shown.values.slice()
    for (const [digit, names] of selects.entries()) {
      if (names.some(isSelecting)) values.splice(digit * lit.length, lit.length, ...lit)
    }
    const colon = isLit('CLN')
    if (colon === shown.colon && values.every((value, index) => value === shown.values[index])) return
    shown = { values, colon }
    publish({ kind: 'seg7', ...shown })
  }

  for (const boardPin of watched) pin.onEdge(boardPin, update)
  publish({ kind: 'seg7', ...shown })
  update()
}

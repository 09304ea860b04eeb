import { inTrueOrder } from './inTrueOrder.ts'

const MARKERS = { add: '+', del: '-', ctx: ' ' }

/** One line of a small preview of changes. */
export function DiffLine({ text, kind }: { text: string; kind?: keyof typeof MARKERS }) {
  return (
    <div className={kind ? `ui-diff-line ui-diff-line--${kind}` : 'ui-diff-line'}>
      {`${MARKERS[kind ?? 'ctx']} ${inTrueOrder(text) || ' '}`}
    </div>
  )
}

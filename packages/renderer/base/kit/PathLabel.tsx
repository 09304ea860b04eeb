import { inTrueOrder } from './inTrueOrder.ts'

/** A path on one line. Where it does not fit, the folder gives way first, and from its start. */
export function PathLabel({ path, title = path }: { path: string; title?: string }) {
  const nameAt = path.search(/[^/\\]*[/\\]?$/)
  return (
    <span className="ui-path" title={title}>
      {nameAt > 0 && <span className="ui-path__folder">{inTrueOrder(path.slice(0, nameAt))}</span>}
      <span>{inTrueOrder(path.slice(nameAt))}</span>
    </span>
  )
}

/** What the build tools wrote, under a heading that folds it away. */
import { ChevronRight } from 'lucide-react'
import { memo, useDeferredValue, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { compileStore, type OutputEntry } from './compileStore.ts'

/** Up to a hundred lines. The browser lays out only the blocks in view, and one entry can hold thousands of lines. */
const BLOCK = /(?:[^\n]*\n|[^\n]+){1,100}/g

export function RawOutput({ startsOpen }: { startsOpen: boolean }) {
  const t = useText()
  const [isOpen, setOpen] = useState(startsOpen)
  return (
    <>
      <button type="button" className="disclosure" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <ChevronRight className="chevron" />
        {t('compile.verbose')}
      </button>
      {isOpen && <Entries />}
    </>
  )
}

/** Drawn in the background, in slices between which the page answers. */
function Entries() {
  const entries = useDeferredValue(
    compileStore((state) => state.outputLines),
    [],
  )
  return (
    <div className="raw-output">
      {entries.map((entry) => (
        <Entry key={entry.id} entry={entry} />
      ))}
    </div>
  )
}

const Entry = memo(({ entry: { type, line } }: { entry: OutputEntry }) =>
  Array.from(line.matchAll(BLOCK), ({ 0: text, index }) => (
    <div
      key={index}
      className={`is-${type}`}
      style={{ containIntrinsicHeight: `auto ${text.trimEnd().split('\n').length}lh` }}
    >
      {text}
    </div>
  )),
)

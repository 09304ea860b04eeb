/** What the build tools wrote, under a heading that folds it away. */
import { ChevronRight } from 'lucide-react'
import { memo, useState } from 'react'
import { useText } from '../i18n/text.ts'
import { compileStore, type OutputEntry } from './compileStore.ts'

/** The browser lays out only the blocks in view, so a chunk of many lines is cut into several. */
const LINES_PER_BLOCK = 100

export function RawOutput({ startsOpen }: { startsOpen: boolean }) {
  const t = useText()
  const [isOpen, setOpen] = useState(startsOpen)
  const entries = compileStore((state) => state.outputLines)
  return (
    <>
      <button type="button" className="disclosure" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <ChevronRight className="chevron" />
        {t('compile.verbose')}
      </button>
      {isOpen && (
        <div className="raw-output">
          {entries.map((entry) => (
            <Entry key={entry.id} entry={entry} />
          ))}
        </div>
      )}
    </>
  )
}

const Entry = memo(({ entry: { type, line } }: { entry: OutputEntry }) => {
  const lines = line.replace(/\r?\n$/, '').split('\n')
  const blocks = []
  for (let first = 0; first < lines.length; first += LINES_PER_BLOCK) {
    const block = lines.slice(first, first + LINES_PER_BLOCK)
    blocks.push(
      <div key={first} className={`is-${type}`} style={{ containIntrinsicHeight: `auto ${block.length}lh` }}>
        {block.join('\n')}
      </div>,
    )
  }
  return blocks
})

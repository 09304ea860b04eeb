/** What the build tools wrote, under a heading that folds it away. */
import { ChevronRight } from 'lucide-react'
import { memo, useState } from 'react'
import { useText } from '../i18n/text.ts'
import { compileStore, type OutputEntry } from './compileStore.ts'

/** The browser lays out only the blocks in view. Single lines are joined into blocks, and long chunks cut into several. */
const ENTRIES_PER_GROUP = 50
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
          {[...Map.groupBy(entries, ({ id }) => Math.floor(id / ENTRIES_PER_GROUP))].map(([key, group]) => (
            <Group key={key} entries={group} />
          ))}
        </div>
      )}
    </>
  )
}

/** A group only gains entries at its end or loses them at its start. */
const Group = memo(
  ({ entries }: { entries: OutputEntry[] }) =>
    blocksOf(entries).map(({ key, type, lines }) => (
      <div key={key} className={`is-${type}`} style={{ containIntrinsicHeight: `auto ${lines.length}lh` }}>
        {lines.join('\n')}
      </div>
    )),
  ({ entries: before }, { entries: now }) => before[0] === now[0] && before.length === now.length,
)

function blocksOf(entries: OutputEntry[]) {
  const blocks: { key: string; type: OutputEntry['type']; lines: string[] }[] = []
  for (const { id, type, line: chunk } of entries) {
    for (const [index, line] of chunk
      .replace(/\r?\n$/, '')
      .split('\n')
      .entries()) {
      const last = blocks.at(-1)
      if (last?.type === type && last.lines.length < LINES_PER_BLOCK) last.lines.push(line)
      else blocks.push({ key: `${id}:${index}`, type, lines: [line] })
    }
  }
  return blocks
}

/** Finds a definition of the open project by its name, and goes to its line. */
import { symbolSearchStore } from './symbolSearchStore.ts'
import './SymbolSearchDialog.css'
import type { SymbolHit } from '@larkspan/core/types/indexer.ts'
import { Braces, Search, X } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { Palette } from '../../base/kit/Palette.tsx'
import { Spinner } from '../../base/kit/Spinner.tsx'
import { editorStore } from '../editor/editorStore.ts'
import { openPath } from '../editor/openPath.ts'
import { useSymbolSearch } from './useSymbolSearch.ts'

const close = () => symbolSearchStore.setState({ isOpen: false })
const rowId = (index: number) => `symbol-${index}`

export function SymbolSearchDialog() {
  const t = useText()
  const projectPath = editorStore((state) => state.project?.path)
  const [query, setQuery] = useState('')
  const [pointedAt, setPointedAt] = useState<SymbolHit>()
  const { symbols, isLoading, notice } = useSymbolSearch(projectPath, query.trim())
  const active = Math.max(0, pointedAt ? symbols.indexOf(pointedAt) : 0)
  const status = notice ?? (query.trim() && symbols.length === 0 ? t('ai.symbolSearch.empty') : '')

  function open({ filePath, line }: SymbolHit) {
    close()
    void openPath(`${projectPath}/${filePath}`, { line })
  }

  function answerKey(event: KeyboardEvent) {
    const hit = symbols[active]
    if (event.nativeEvent.isComposing || !hit) return
    const step = { ArrowDown: 1, ArrowUp: symbols.length - 1 }[event.key]
    if (event.key === 'Enter') open(hit)
    else if (step === undefined) return
    else {
      const next = (active + step) % symbols.length
      setPointedAt(symbols[next])
      document.getElementById(rowId(next))?.scrollIntoView({ block: 'nearest' })
    }
    event.preventDefault()
  }

  return (
    <Palette label={t('ai.symbolSearch.title')} className="symbol-search" onClose={close}>
      <div className="palette__search">
        <Search />
        <input
          role="combobox"
          aria-expanded={symbols.length > 0}
          aria-controls="symbols"
          aria-activedescendant={symbols[active] && rowId(active)}
          aria-label={t('ai.symbolSearch.title')}
          placeholder={t('ai.symbolSearch.placeholder')}
          spellCheck={false}
          value={query}
          onChange={(event) => setQuery(event.target.value)}
          onKeyDown={answerKey}
        />
        <IconButton label={t('ai.symbolSearch.close')} icon={<X />} onClick={close} />
      </div>
      <div className="palette__list" tabIndex={-1}>
        <p role="status" className={notice && 'is-warning'}>
          {isLoading && <Spinner size="sm" />}
          {isLoading ? t('ai.symbolSearch.searching') : status}
        </p>
        <div id="symbols" role="listbox" aria-label={t('ai.symbolSearch.title')}>
          {symbols.map((hit, index) => (
            <button
              key={hit.filePath}
              type="button"
              id={rowId(index)}
              className="row"
              role="option"
              tabIndex={-1}
              aria-selected={index === active}
              title={`${hit.name}\n${hit.filePath}:${hit.line}`}
              onMouseMove={() => setPointedAt(hit)}
              onClick={() => open(hit)}
            >
              <Braces />
              <b>{hit.name}</b>
              <small>{hit.kind}</small>
              <code>
                <bdi>{`${hit.filePath}:${hit.line}`}</bdi>
              </code>
            </button>
          ))}
        </div>
      </div>
      <footer className="palette__hints">{t('ai.symbolSearch.hint')}</footer>
    </Palette>
  )
}

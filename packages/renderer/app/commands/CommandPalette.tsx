/*
 * Shows a searchable list of commands and runs the one that is clicked or confirmed with Enter.
 * The typed text goes through matchCommands, and its entries feed the rows, the arrow keys and the
 * choice of the active command. The focus stays in the input: the arrows only move the mark, which
 * the input names by element id. A choice closes the palette first and runs the command after
 * that.
 */
import { Check, Search } from 'lucide-react'
import { Fragment, type KeyboardEvent, memo, useDeferredValue, useMemo, useRef, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Palette } from '../../base/kit/Palette.tsx'
import { type Command, canRun, runSoon } from './Command.ts'
import { COMMANDS } from './commands.ts'
import { editorCommands } from './editorCommands.ts'
import { showKeys } from './keys.ts'
import { matchCommands } from './matchCommands.ts'
import { paletteStore } from './paletteStore.ts'

const IN_VIEW = 30

const close = () => paletteStore.setState({ isOpen: false })
/**
 * The row, the input's aria-activedescendant and the scrolling all need the same id, so it is made
 * in one place.
 */
const elementId = (command: Command) => `cmdpal-${command.id}`

/**
 * OpenPalette is mounted anew at each opening, so the query starts empty and the editor's commands
 * are collected again.
 */
export function CommandPalette() {
  return paletteStore((state) => state.isOpen) ? <OpenPalette /> : null
}

function OpenPalette() {
  const t = useText()
  const list = useRef<HTMLDivElement>(null)
  const [query, setQuery] = useState('')
  const [pointedAt, setPointedAt] = useState<Command>()
  const commands = useMemo(
    () => [...COMMANDS.filter(({ id }) => id !== 'view.palette'), ...editorCommands()],
    [],
  )
  // Memoized because the deferred value below is compared by reference: a new array at each draw
  // would never equal it, and the list would stay cut at 30 rows.
  const entries = useMemo(() => matchCommands(commands, query, t), [commands, query, t])
  // What is in view answers the key at once; the rest of a long list follows when there is time.
  const shown = useDeferredValue<unknown>(entries, null) === entries ? entries : entries.slice(0, IN_VIEW)
  // Until something is pointed at, the first match is active, so Enter works right after typing.
  // It is undefined when nothing matches.
  const active = pointedAt ?? entries[0]?.command

  // The old mark goes, since its command may not be among the new entries.
  function search(text: string) {
    setQuery(text)
    setPointedAt(undefined)
    list.current!.scrollTop = 0
  }

  function answerKey(event: KeyboardEvent) {
    // During composition Enter confirms the input method's characters and must not run a command.
    if (event.nativeEvent.isComposing || !active) return
    const at = entries.findIndex(({ command }) => command === active)
    // Only ArrowDown needs the remainder, as `at` counts negative positions from the end. With 5
    // entries, down from 4 gives 0, and up from 0 gives -1, the last one.
    const target = { ArrowDown: (at + 1) % entries.length, ArrowUp: at - 1, Home: 0, End: -1 }[event.key]
    if (event.key === 'Enter') choose(active)
    else if (target === undefined) return
    else {
      const { command } = entries.at(target)!
      setPointedAt(command)
      // A row past the first 30 may not be drawn yet; then nothing scrolls.
      document.getElementById(elementId(command))?.scrollIntoView({ block: 'nearest' })
    }
    event.preventDefault()
  }

  return (
    <Palette label={t('palette.placeholder')} onClose={close}>
      <label className="palette__search">
        <Search />
        <input
          role="combobox"
          aria-expanded
          aria-controls="cmdpal"
          aria-activedescendant={active && elementId(active)}
          aria-label={t('palette.placeholder')}
          placeholder={t('palette.placeholder')}
          spellCheck={false}
          value={query}
          onChange={(event) => search(event.target.value)}
          onKeyDown={answerKey}
        />
      </label>
      <div ref={list} id="cmdpal" className="palette__list" role={active && 'listbox'} tabIndex={-1}>
        {shown.map(({ command, title, category }, index) => (
          <Fragment key={command.id}>
            {category !== entries[index - 1]?.category && <h3 role="presentation">{category}</h3>}
            <Entry command={command} title={title} isSelected={command === active} onPoint={setPointedAt} />
          </Fragment>
        ))}
        {entries.length === 0 && <p>{t('palette.empty')}</p>}
      </div>
      <footer className="palette__hints">
        <span>{t('palette.navigate')}</span>
        <span>{t('palette.run')}</span>
        <span>{t('palette.close')}</span>
      </footer>
    </Palette>
  )
}

interface EntryProps {
  command: Command
  title: string
  isSelected: boolean
  onPoint(command: Command): void
}

/**
 * The state setter passed as `onPoint` keeps its identity, so moving the mark redraws just the row
 * that loses it and the row that gets it.
 */
const Entry = memo(function Entry({ command, title, isSelected, onPoint }: EntryProps) {
  const { icon: Icon } = command
  const keys = showKeys(command.keys)
  return (
    <button
      type="button"
      id={elementId(command)}
      className="row"
      role="option"
      tabIndex={-1}
      aria-selected={isSelected}
      aria-disabled={!canRun(command)}
      onMouseMove={() => onPoint(command)}
      onClick={() => choose(command)}
    >
      {Icon ? <Icon /> : <svg aria-hidden="true" />}
      <span className="row__name">{title}</span>
      {command.isActive?.() && <Check />}
      {keys && <kbd>{keys}</kbd>}
    </button>
  )
})

/**
 * Checked here too, because aria-disabled stops neither a click nor Enter. A disabled command
 * leaves the palette open.
 */
function choose(command: Command): void {
  if (!canRun(command)) return
  close()
  runSoon(command.run)
}

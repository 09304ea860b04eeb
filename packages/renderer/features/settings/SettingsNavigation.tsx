import { X } from 'lucide-react'
import { Fragment, type KeyboardEvent, useEffect, useRef } from 'react'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { Input } from '../../base/kit/Input.tsx'
import { makeStore } from '../../base/kit/makeStore.ts'
import { moveFocus } from '../../base/kit/moveFocus.ts'
import { Row } from '../../base/kit/Row.tsx'
import { filterSettingsSections, type SectionKey, sectionOf } from './sections.ts'
import { useDraftText } from './settingsDraft.ts'

interface SettingsNavigationProps {
  offers(key: SectionKey): boolean
  selected: string
  onSelect(key: SectionKey): void
}

/** The text is still there at the next opening. */
const searchStore = makeStore(() => ({ search: '' }))

/** The search box over the list of sections. The list is one stop of the Tab key; the arrows move inside it. */
export function SettingsNavigation({ offers, selected, onSelect }: SettingsNavigationProps) {
  const t = useDraftText()
  const box = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const search = searchStore((state) => state.search)
  const found = filterSettingsSections(search).filter(offers)
  const tabStop = found.find((key) => key === selected) ?? found[0]

  // Another part of the program may have opened a section far down the list.
  useEffect(() => {
    list.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' })
  }, [])

  function clearSearch() {
    searchStore.setState({ search: '' })
    box.current?.focus()
  }

  function leaveSearch(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing || !['ArrowDown', 'Enter'].includes(event.key)) return
    event.preventDefault()
    const first = list.current?.querySelector('button')
    first?.focus()
    if (event.key === 'Enter') first?.click()
  }

  return (
    <nav className="settings__nav">
      <div className="settings__search">
        <Input
          ref={box}
          data-autofocus
          size="sm"
          value={search}
          placeholder={t('settings.search')}
          ariaLabel={t('settings.search')}
          onChange={(event) => searchStore.setState({ search: event.target.value })}
          onKeyDown={leaveSearch}
        />
        {search && <IconButton size="sm" label={t('settings.clear')} icon={<X />} onClick={clearSearch} />}
      </div>
      <div ref={list} role="tablist" aria-orientation="vertical" onKeyDown={(event) => moveFocus(event, 'y')}>
        {found.map((key, index) => {
          const { group, icon: Icon } = sectionOf(key)
          const beginsGroup = index === 0 || sectionOf(found[index - 1]!).group !== group
          return (
            <Fragment key={key}>
              {beginsGroup && <h3 role="presentation">{t(`settings.group.${group}`)}</h3>}
              <Row
                role="tab"
                icon={<Icon />}
                aria-selected={key === selected}
                tabIndex={key === tabStop ? 0 : -1}
                onClick={() => onSelect(key)}
              >
                {t(`settings.section.${key}`)}
              </Row>
            </Fragment>
          )
        })}
      </div>
      {found.length === 0 && <p className="settings__note">{t('settings.noMatch')}</p>}
    </nav>
  )
}

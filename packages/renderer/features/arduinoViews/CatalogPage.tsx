/** A search field over a list: what is installed, or what the index has. */

import { CircleAlert, Search } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button } from '../../base/kit/Button.tsx'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { Input } from '../../base/kit/Input.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { Spinner } from '../../base/kit/Spinner.tsx'
import type { Catalog } from './Catalog.ts'
import { CatalogRow } from './CatalogRow.tsx'
import type { UseCatalog } from './catalogStore.ts'
import { useCatalogText } from './host.ts'
import { MissingIndexes } from './MissingIndexes.tsx'
import { StandInNotice } from './StandInNotice.tsx'

/** The real index has thousands of libraries. */
const ROWS_AT_A_TIME = 50

interface CatalogProps {
  catalog: Catalog
  useCatalog: UseCatalog
}

/**
 * The page and its list read one store through the same hook, so a change made here reaches the
 * rows without props. The list gets a new key whenever the view or the text of an index query
 * changes, which mounts it anew and puts its row count back to the first fifty.
 */
export function CatalogPage({ catalog, useCatalog }: CatalogProps) {
  const t = useCatalogText()
  const { query, isBrowsing, isLoading, items, load, setQuery, setBrowsing } = useCatalog()
  // Spaces alone are no search: the store trims the query in the same way before it decides what
  // to load.
  const isSearching = query.trim() !== ''
  // A query shows the index even with browsing off. With "servo" typed and browsing off this is
  // true, so the button calls setBrowsing(false), which also empties the query and leads back to
  // what is installed.
  const showsIndex = isSearching || isBrowsing
  const search = useKeyboardOnArrival()
  return (
    <>
      <div className="catalog__search">
        <Input
          ref={search}
          type="search"
          value={query}
          placeholder={t(`catalog.${catalog.kind}.search`)}
          ariaLabel={t(`catalog.${catalog.kind}.search`)}
          onChange={(event) => setQuery(event.target.value)}
        />
        {isLoading ? <Spinner size="sm" ariaLabel={t('catalog.loading')} /> : <Search />}
      </div>
      <StandInNotice onSwitched={load} />
      <MissingIndexes useCatalog={useCatalog} />
      <div className="catalog__heading">
        <h2>
          {t(isSearching ? 'catalog.results' : isBrowsing ? 'catalog.all' : 'catalog.installed')}
          {items && !isLoading && <span>{items.length}</span>}
        </h2>
        <Button variant="ghost" size="sm" onClick={() => setBrowsing(!showsIndex)}>
          {t(showsIndex ? 'catalog.showInstalled' : 'catalog.browse')}
        </Button>
      </div>
      <CatalogList key={showsIndex ? query : undefined} catalog={catalog} useCatalog={useCatalog} />
    </>
  )
}

/** Whoever comes into this frame without pressing anything in it has come to search. */
function useKeyboardOnArrival() {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    // The body is the active element when nothing in the document has the focus, so a field or
    // button that somebody is using keeps it.
    const arrive = () => document.activeElement === document.body && field.current?.focus()
    // The press that brought somebody here finds its own target first.
    const arriveSoon = () => setTimeout(arrive)
    // A document that has the focus already gets no focus event for it, so the first arrival is
    // handled here.
    if (document.hasFocus()) arrive()
    window.addEventListener('focus', arriveSoon)
    return () => window.removeEventListener('focus', arriveSoon)
  }, [])
  return field
}

/**
 * The order of the cases matters. Rows win over all else, so the former ones stay in sight while
 * the next load runs; a load that fails empties the items, and only then can its error show.
 */
function CatalogList({ catalog, useCatalog }: CatalogProps) {
  const t = useCatalogText()
  const {
    query,
    isBrowsing,
    isLoading,
    items = [],
    error,
    jobs,
    reload,
    install,
    dismiss,
    remove,
    setBrowsing,
  } = useCatalog()
  // Lives as long as this mount: 120 items show as 50, then 100, then all 120, and the button goes
  // with the last step.
  const [shownCount, setShownCount] = useState(ROWS_AT_A_TIME)

  if (items.length > 0) {
    return (
      <div className="catalog__list">
        <ul>
          {items.slice(0, shownCount).map((item) => (
            <CatalogRow
              key={item.id}
              item={item}
              job={jobs[item.id]}
              findVersions={async () =>
                (await catalog.search(item.id)).find(({ id }) => id === item.id)?.versions
              }
              findLosses={async () => catalog.findLosses?.(item.id)}
              onInstall={(version, isAgreed) => install(item.id, version, isAgreed)}
              onCancel={() => void catalog.cancel(item.id).catch(ignoreFailure)}
              onDismiss={() => dismiss(item.id)}
              onRemove={() => remove(item.id)}
            />
          ))}
        </ul>
        {items.length > shownCount && (
          <Button onClick={() => setShownCount(shownCount + ROWS_AT_A_TIME)}>{t('catalog.more')}</Button>
        )}
      </div>
    )
  }
  // Asked before the error, because the store keeps the error of the former load until the next
  // one has ended.
  if (isLoading) return <p className="catalog__waiting">{t('catalog.fetching')}</p>
  // An index that is browsed without a query and gives nothing counts as unreadable, even when no
  // error came with it.
  if (error || (isBrowsing && !query.trim())) {
    const retry = <Button onClick={reload}>{t('catalog.retry')}</Button>
    return (
      <EmptyPanel
        icon={<CircleAlert />}
        title={t('catalog.unreadable')}
        desc={error || t('catalog.checkNetwork')}
        action={retry}
      />
    )
  }
  if (query.trim())
    return (
      <EmptyPanel
        icon={<Search />}
        title={t('catalog.noMatch')}
        desc={t(`catalog.${catalog.kind}.tryOther`)}
      />
    )
  // What is left is the installed list, loaded without error and empty, so the button leads into
  // the index.
  return (
    <EmptyPanel
      icon={catalog.icon}
      title={t(`catalog.${catalog.kind}.none`)}
      desc={t(`catalog.${catalog.kind}.purpose`)}
      action={<Button onClick={() => setBrowsing(true)}>{t(`catalog.${catalog.kind}.find`)}</Button>}
    />
  )
}

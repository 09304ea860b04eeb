/** Names the addresses for additional boards that gave no list, and asks them again. */
import { Button } from '../../base/kit/Button.tsx'
import type { UseCatalog } from './catalogStore.ts'
import { useCatalogText } from './host.ts'

/**
 * The store replaces the addresses only when a fetch has ended, so they stay readable during a
 * retry while the button is disabled. The libraries page reports none as missing, so there this
 * stays hidden.
 */
export function MissingIndexes({ useCatalog }: { useCatalog: UseCatalog }) {
  const t = useCatalogText()
  const { missingIndexes, isFetchingIndexes, fetchIndexes } = useCatalog()
  if (missingIndexes.length === 0) return null
  return (
    <div className="catalog__notice" role="status">
      <p>{t('catalog.missingIndexes', { urls: missingIndexes.join(', ') })}</p>
      <Button size="sm" disabled={isFetchingIndexes} onClick={fetchIndexes}>
        {t(isFetchingIndexes ? 'catalog.fetchingIndexes' : 'catalog.retry')}
      </Button>
    </div>
  )
}

/*
 * Starts a catalogue page in its frame: it builds the store, waits for the workbench to tell its
 * language, renders, and then loads the list and the indexes side by side.
 */
import '../../base/styles/base.css'
import '../../base/kit/kit.css'
import './catalog.css'
import { createRoot } from 'react-dom/client'
import { dropStrayClicks } from '../../base/kit/dropStrayClicks.ts'
import type { Catalog } from './Catalog.ts'
import { CatalogPage } from './CatalogPage.tsx'
import { makeCatalogStore } from './catalogStore.ts'
import { connectToHost } from './host.ts'

/** Makes this document the page of a catalogue. */
export async function showCatalog(catalog: Catalog): Promise<void> {
  // Comes before the connection, so that the listener for installs is in place when the first
  // events arrive.
  const useCatalog = makeCatalogStore(catalog)
  await connectToHost()
  dropStrayClicks()
  createRoot(document.getElementById('root')!).render(
    <CatalogPage catalog={catalog} useCatalog={useCatalog} />,
  )
  await Promise.all([useCatalog.getState().load(), useCatalog.getState().fetchIndexes()])
}

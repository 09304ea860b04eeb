/*
 * Plays two overlapping loads against the store, with promises that the test settles by hand. The
 * install's own load is overtaken by a second one, so its answer is discarded and must not free
 * the row; only the second answer may.
 */
import { expect, test } from 'vitest'
import type { Catalog, CatalogItem } from './Catalog.ts'
import { makeCatalogStore } from './catalogStore.ts'

test('an installed library stays busy until a list shows it, also when a later list replaces the first', async () => {
  const lists: PromiseWithResolvers<CatalogItem[]>[] = []
  const listInstalled = () => {
    lists.push(Promise.withResolvers())
    return lists.at(-1)!.promise
  }
  const catalog: Pick<Catalog, 'listInstalled' | 'install' | 'watchInstalls'> = {
    listInstalled,
    install: async () => undefined,
    watchInstalls: () => {},
  }
  const store = makeCatalogStore(catalog as Catalog)

  const first = store.getState().install('Servo', '1.0.0')
  // The install asks for the list only after some awaits, so the second load must wait for that or
  // it would come first.
  await expect.poll(() => lists).toHaveLength(1)
  const second = store.getState().load()
  lists[0]!.resolve([])
  await first
  expect(store.getState().jobs.Servo).toEqual({ kind: 'installing' })
  lists[1]!.resolve([])
  await second
  expect(store.getState().jobs.Servo).toBeUndefined()
})

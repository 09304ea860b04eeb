/** The state of a catalogue's page, and what the user can do there. */

import { errorText } from '@larkspan/core/result.ts'
import { nameDistance } from '@larkspan/core/text/nameDistance.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { type Catalog, type CatalogItem, isUnderWay, type Job } from './Catalog.ts'

const TYPING_PAUSE_MS = 250

interface CatalogStore {
  query: string
  /** With no query: everything in the index, and not only what is installed. */
  isBrowsing: boolean
  isLoading: boolean
  /** Nothing until the first answer. */
  items: CatalogItem[] | undefined
  error: string
  jobs: Record<string, Job | undefined>
  /** The addresses that gave no list. */
  missingIndexes: string[]
  isFetchingIndexes: boolean
  setQuery(query: string): void
  setBrowsing(isBrowsing: boolean): void
  load(): Promise<void>
  /** Fetches the index anew first: the stored one may be damaged. */
  reload(): Promise<void>
  fetchIndexes(): Promise<void>
  install(id: string, version: string, isAgreed?: boolean): Promise<void>
  /** The user does not agree to what an installation would delete. */
  dismiss(id: string): void
  remove(id: string): Promise<void>
}

export type UseCatalog = ReturnType<typeof makeCatalogStore>

export function makeCatalogStore(catalog: Catalog) {
  let latestLoad = 0
  let typing: ReturnType<typeof setTimeout> | undefined

  const store = makeStore<CatalogStore>((set, get) => ({
    query: '',
    isBrowsing: false,
    isLoading: true,
    items: undefined,
    error: '',
    jobs: {},
    missingIndexes: [],
    isFetchingIndexes: false,

    setQuery(query) {
      latestLoad++
      set({ query, isLoading: true })
      clearTimeout(typing)
      typing = setTimeout(get().load, TYPING_PAUSE_MS)
    },

    setBrowsing(isBrowsing) {
      set({ isBrowsing, query: '' })
      void get().load()
    },

    async load() {
      const mine = ++latestLoad
      const endedBefore = [...ended]
      const query = get().query.trim()
      set({ isLoading: true })
      const loaded = await findItems(catalog, query, query !== '' || get().isBrowsing).then(
        (items) => ({ items, error: '' }),
        (error) => ({ items: [], error: errorText(error) }),
      )
      if (mine !== latestLoad) return
      set({ ...loaded, isLoading: false })
      for (const id of endedBefore) {
        const job = get().jobs[id]
        if (ended.delete(id) && job && isUnderWay(job)) setJob(id)
      }
    },

    async reload() {
      set({ isLoading: true })
      // What it could not renew, the search may still explain.
      await catalog.renewIndex().catch(ignoreFailure)
      await get().load()
    },

    async fetchIndexes() {
      set({ isFetchingIndexes: true })
      const fetched = await catalog.fetchIndexes?.().catch(ignoreFailure)
      set({ isFetchingIndexes: false, missingIndexes: fetched?.missing ?? [] })
      if (fetched?.hasArrived) await get().load()
    },

    install: (id, version, isAgreed = false) =>
      run(id, { kind: 'installing' }, async () => {
        const losses = await catalog.install(id, version, isAgreed)
        if (losses) setJob(id, { kind: 'asking', version, losses })
      }),
    dismiss: (id) => setJob(id),
    remove: (id) => run(id, { kind: 'removing' }, () => catalog.remove(id)),
  }))

  const setJob = (id: string, job?: Job) => store.setState(({ jobs }) => ({ jobs: { ...jobs, [id]: job } }))
  /** The changes that this page has asked for and that are not answered yet. */
  const asked = new Set<string>()
  /** Changes that no list shows yet. Their rows stay busy for as long, and never offer what was just done. */
  const ended = new Set<string>()

  async function run(id: string, job: Job, change: () => Promise<unknown>): Promise<void> {
    asked.add(id)
    ended.delete(id)
    setJob(id, job)
    await change().catch((error) => setJob(id, { kind: 'failed', error: errorText(error) }))
    asked.delete(id)
    await finish(id)
  }

  function finish(id: string): Promise<void> {
    ended.add(id)
    return store.getState().load()
  }

  catalog.watchInstalls((id, job) => {
    if (job) setJob(id, job)
    else if (!asked.has(id)) void finish(id)
  })
  return store
}

/** A search does not tell what is installed, and the list of what is installed does not tell the versions. */
async function findItems(catalog: Catalog, query: string, isSearch: boolean): Promise<CatalogItem[]> {
  const [installed, found] = await Promise.all([catalog.listInstalled(), isSearch && catalog.search(query)])
  // The same library may lie there twice, in folders of other names.
  if (!found) return [...new Map(installed.map((item) => [item.id, item])).values()]
  const installedVersions = new Map(installed.map((item) => [item.id, item.installed]))
  return found
    .map((item) => ({ ...item, installed: installedVersions.get(item.id) }))
    .sort((a, b) => nameDistance(query, a.name) - nameDistance(query, b.name))
}

/** The entry of the Arduino plugin's `ui/libraries.html`. */
import type { LibraryInfo, LibraryInstallProgress } from '@larkspan/core/types/arduino.ts'
import { BookOpen } from 'lucide-react'
import type { CatalogItem } from './Catalog.ts'
import { invoke, onEvent } from './host.ts'
import { showCatalog } from './showCatalog.tsx'

/**
 * The name serves as the id, so every call below passes it as the library's name. The latest
 * version is added even if the available ones already hold it. `installed` stays unset, as a
 * search result does not tell it.
 */
const toItem = (library: LibraryInfo): CatalogItem => ({
  id: library.name,
  name: library.name,
  byline: library.author,
  description: library.description,
  website: library.website,
  versions: [...library.availableVersions, library.latestVersion],
})

void showCatalog({
  kind: 'libraries',
  icon: <BookOpen />,
  search: async (query) => (await invoke('library:search', { query })).map(toItem),
  listInstalled: async () =>
    (await invoke('library:list')).map((library) => ({
      ...toItem(library),
      installed: library.installedVersion,
    })),
  renewIndex: () => invoke('library:updateIndex'),
  async fetchIndexes() {
    await invoke('library:refresh')
    // Claiming an arrival makes the store load its list once more after the refresh.
    return { hasArrived: true, missing: [] }
  },
  findLosses: (name) => invoke('library:findLosses', { name }),
  // The first press comes with isAgreed false and so asks first, which may return losses instead
  // of installing. After the user agrees, the same call goes out with asksFirst false.
  install: (name, version, isAgreed) => invoke('library:install', { name, version, asksFirst: !isAgreed }),
  cancel: (name) => invoke('library:cancelInstall', { name }),
  remove: (name) => invoke('library:uninstall', { name }),
  watchInstalls: (report) =>
    onEvent<LibraryInstallProgress>(
      'lib:installProgress',
      ({ name, stage, percent, message, error = '' }) => {
        // A report without a job tells the store that the change has ended. An error stage with no
        // text ends this way too, so the row shows no failure.
        if (stage === 'complete' || (stage === 'error' && !error)) report(name)
        else
          report(
            name,
            stage === 'error' ? { kind: 'failed', error } : { kind: 'installing', percent, line: message },
          )
      },
    ),
})

/** The entry of the Arduino plugin's `ui/platforms.html`. */

import { fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'
import type { PlatformInstallProgress, PlatformRelease } from '@larkspan/core/types/arduino.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { Cpu } from 'lucide-react'
import type { CatalogItem } from './Catalog.ts'
import { invoke, onEvent } from './host.ts'
import { showCatalog } from './showCatalog.tsx'

/** How far each install has come. */
const percents = new Map<string, number>()

void showCatalog({
  kind: 'platforms',
  icon: <Cpu />,
  search: async (query) => (await invoke('core:search', { query })).map(toItem),
  // Without releases an item offers just its latest version and names no boards; the row asks a
  // search for the other versions when its field is visited.
  listInstalled: async () =>
    (await invoke('core:list')).map((platform) => toItem({ ...platform, releases: null })),

  renewIndex: () => invoke('core:updateIndex'),
  fetchIndexes: () => invoke('core:fetchIndexes'),

  async install(id, version) {
    // Otherwise a second install of the same platform would start with the percent at which the
    // former one stopped.
    percents.delete(id)
    await invoke('core:installWithProgress', { id, version })
    return undefined
  },

  cancel: (id) => invoke('core:cancelInstall', { id }),

  async remove(platform) {
    const commandId = `${ARDUINO_PLUGIN_ID}.uninstall-platform`
    // A command can answer that it failed without rejecting. The throw turns that into a
    // rejection, which the store needs to show the row as failed.
    const removed = await invoke('command:invoke', { commandId, args: { platform } })
    if (!removed.ok) throw new Error(removed.error ?? removed.text)
  },

  watchInstalls: (report) =>
    onEvent<PlatformInstallProgress>('core:installProgress', ({ id, line, type, percent }) => {
      // Not every event carries a percent. After one with 40, a line without a number is still
      // reported with 40.
      if (percent !== undefined) percents.set(id, percent)
      // Both are needed: any other line at 100 percent still counts as installing.
      if (percent === 100 && line === 'Done') report(id)
      // No event says that an install has failed, and only the page that asked for it gets the answer.
      else if (type === 'stderr' && line.startsWith('Error')) report(id, { kind: 'failed', error: line })
      else report(id, { kind: 'installing', percent: percents.get(id), line })
    }),
})

/**
 * The description lists the boards of the latest release only. An empty `installed` becomes
 * undefined, since the row would take an empty string for an installed platform. The latest
 * version is added to the releases' keys, so it is there even when releases are null.
 */
function toItem({ id, name, installed, latest, releases }: PlatformRelease): CatalogItem {
  const boards = listOf(fieldsOf(releases?.[latest]).boards).map((board) => firstText(fieldsOf(board).name))
  return {
    id,
    name,
    byline: id,
    description: boards.join(', '),
    installed: installed || undefined,
    versions: [...Object.keys(releases ?? {}), latest],
  }
}

/** The page's requests about libraries and platforms. */

import type { SomeHandlers } from '../../../base/handlerTypes.ts'
import { isStandInServing } from '../../plugins/arduinoLocation.ts'
import { explainNothingFound } from '../cli/explainNothingFound.ts'
import { searchOperands, withVersion } from '../cli/operands.ts'
import { runCLIJson } from '../cli/runCli.ts'
import { refreshDaemon } from '../daemon/refreshDaemon.ts'
import { fetchRealCli } from '../fetchRealCli.ts'
import { gatedChange, gatedQuery } from '../gate.ts'
import { readPlatforms } from './catalogRecords.ts'
import { installPlatform } from './installPlatform.ts'
import { findLibraries, installedLibraries, installLibraryWithProgress } from './libraryManager.ts'
import { uninstallLibrary } from './libraryService.ts'

const DOWNLOAD_TIMEOUT_MS = 600_000

export const libraryHandlers = {
  'lib:search': ({ query }) => gatedQuery([], () => findLibraries(query)),
  'lib:list': () => gatedQuery([], installedLibraries),
  'lib:install': (library) => gatedChange(() => installLibraryWithProgress(library)),
  'lib:uninstall': ({ name }) => gatedChange(() => uninstallLibrary(name)),
  'lib:updateIndex': () => gatedChange(() => download('lib', 'update-index')),

  'core:search': ({ query }) =>
    gatedQuery([], () => platforms('search', ...searchOperands(query)).then(explainNothingFound)),
  'core:list': () =>
    gatedQuery([], async () => (await platforms('list')).map(({ releases: _, ...platform }) => platform)),
  'core:install': ({ id, version }) =>
    gatedChange(() => download('core', 'install', withVersion(id, version))),
  'core:installWithProgress': ({ id, version }) => gatedChange(() => installPlatform(id, version)),
  'core:updateIndex': () => gatedChange(() => download('core', 'update-index')),
  'core:isStandIn': isStandInServing,
  'core:fetchCli': fetchRealCli,
} satisfies SomeHandlers

const platforms = async (...args: string[]) =>
  readPlatforms(await runCLIJson(['core', ...args], { strict: true }))

async function download(...args: string[]): Promise<void> {
  await runCLIJson(args, { strict: true, timeoutMs: DOWNLOAD_TIMEOUT_MS })
  await refreshDaemon()
}

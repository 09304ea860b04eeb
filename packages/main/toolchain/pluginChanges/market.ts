/** The plugins that can be had: the program's own, where they were uninstalled, and those of the account service. */
import { join } from 'node:path'
import { type Fields, fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'
import { isPluginId } from '@larkspan/core/plugins/validateManifest.ts'
import { attempt, errorText, type Result } from '@larkspan/core/result.ts'
import type { Market, MarketPluginEntry, PluginListItem } from '@larkspan/core/types/plugin-runtime.ts'
import { SilenceLimit } from '@larkspan/system/SilenceLimit.ts'
import { makeTempFolder } from '@larkspan/system/tempFolders.ts'
import { accountBase } from '../../base/accountBase.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { SILENCE_MS, saveVerified } from '../plugins/download.ts'
import { discard } from '../plugins/replaceWhole.ts'
import { installFromZip } from './install.ts'
import { listAbsentShippedPlugins, reinstallShippedPlugin } from './shippedPlugins.ts'

const LIST_TIMEOUT_MS = 15_000

export const hasMarket = (): boolean => accountBase() !== ''

/** Without a market, or when it cannot be reached, only the program's own. */
export async function readMarket(): Promise<Market> {
  const own = listAbsentShippedPlugins()
  const market = await fetchMarketPlugins()
  if (!market.ok) return { plugins: own, error: market.error }
  return { plugins: [...own, ...market.plugins.filter(({ id }) => !own.some((entry) => entry.id === id))] }
}

async function fetchMarketPlugins(): Promise<Result<{ plugins: MarketPluginEntry[] }>> {
  if (!hasMarket()) return { ok: true, plugins: [] }
  try {
    const response = await fetch(`${accountBase()}/plugins`, { signal: AbortSignal.timeout(LIST_TIMEOUT_MS) })
    if (!response.ok) throw new Error(`HTTP ${response.status}`)
    const answer: unknown = await response.json()
    const { plugins, items } = fieldsOf(answer)
    const entries = listOf(plugins ?? items ?? answer)
      .map(fieldsOf)
      .map(readEntry)
    return { ok: true, plugins: entries.filter(({ id }) => id) }
  } catch (error) {
    console.warn('[Plugins] The market did not answer:', errorText(error))
    return { ok: false, error: say('market.unreachable') }
  }
}

/** Installs or updates. Address and digest always come from the market's own list, fetched anew. */
export async function installPluginFromMarket(
  requestedId: string,
): Promise<Result<{ plugin: PluginListItem }>> {
  const id = requestedId.trim()
  if (listAbsentShippedPlugins().some((entry) => entry.id === id))
    return attempt(async () => ({ plugin: await reinstallShippedPlugin(id) }))
  if (!hasMarket()) return { ok: false, error: say('market.noAddress') }
  const market = await fetchMarketPlugins()
  if (!market.ok) return market
  const entry = market.plugins.find((each) => each.id === id)
  if (!entry?.downloadUrl) return { ok: false, error: say('market.notFound', { id }) }
  if (!isPluginId(id)) return { ok: false, error: say('market.badId') }
  const url = packageUrl(entry.downloadUrl)
  if (!url) return { ok: false, error: say('market.badUrl') }

  const result = await attempt(async () => ({ plugin: await downloadAndInstall(entry, url) }))
  if (!result.ok)
    sendToPage('plugins:installProgress', {
      pluginId: id,
      phase: 'error',
      name: entry.name,
      error: result.error,
    })
  return result
}

/** Joined as text: resolved as an address, a path that begins with two slashes would name another host. */
function packageUrl(downloadUrl: string): string | undefined {
  const { origin } = new URL(accountBase())
  const url = downloadUrl.startsWith('/') ? origin + downloadUrl : downloadUrl
  return url.startsWith(`${origin}/`) && !url.split('/').includes('..') ? url : undefined
}

async function downloadAndInstall(
  { id, name, sha256 }: MarketPluginEntry,
  url: string,
): Promise<PluginListItem> {
  if (!sha256) throw new Error(say('market.noDigest'))
  const report = (percent = 0) =>
    sendToPage('plugins:installProgress', { pluginId: id, phase: 'download-plugin', name, percent })
  report(0)
  using silence = new SilenceLimit(SILENCE_MS)
  const response = await fetch(url, { redirect: 'manual', signal: silence.signal })
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(say('market.httpStatus', { status: response.status }))
  }
  const folder = await makeTempFolder('plugin-download')
  try {
    const zip = join(folder, `${id}.zip`)
    await saveVerified(response, sha256, zip, (percent) => {
      silence.hear()
      report(percent)
    })
    report(100)
    return await installFromZip(zip, { isFromMarket: true })
  } finally {
    await discard(folder)
  }
}

function readEntry(entry: Fields): MarketPluginEntry {
  return {
    id: firstText(entry.id),
    name: firstText(entry.name, entry.id),
    version: firstText(entry.version),
    description: firstText(entry.description),
    icon: firstText(entry.icon),
    downloadUrl: firstText(entry.downloadUrl),
    sha256: firstText(entry.sha256),
    developing: entry.developing === true,
    builtin: entry.builtin === true,
  }
}

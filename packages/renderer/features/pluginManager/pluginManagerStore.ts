/** The two lists of plugins and what the user does to them. Every failure ends in `error`; no action rejects. */
import { errorText } from '@larkspan/core/result.ts'
import type { Market, PluginListItem } from '@larkspan/core/types/plugin-runtime.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { askToConfirm } from '../../base/kit/askToConfirm.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'

/** What is busy during an installation from the disk, whose plugin is not known yet. No id has this form. */
export const LOCAL_INSTALL = '(local)'

interface PluginManagerStore {
  /** Both are absent until they have been loaded; `market` is null where there is none. */
  installed?: PluginListItem[]
  market?: Market | null
  /** The plugins that are being installed, repaired or removed. */
  busy: string[]
  error: string
  /** Of a plugin that was just installed from its author's folder. */
  mistakes?: string
}

type Answer = { ok: boolean; error?: string; plugin?: PluginListItem }

const { config, plugins } = bridge

export const pluginManagerStore = makeStore<PluginManagerStore>(() => ({ busy: [], error: '' }))
const { setState } = pluginManagerStore

/**
 * Loads both lists, and keeps the installed one current until the returned function is called. An error that was shown
 * goes with the view; one that comes later waits for the next.
 */
export function followPlugins(): () => void {
  const loadInstalled = () => void plugins.list().then((installed) => setState({ installed }), ignoreFailure)
  loadInstalled()
  loadMarket()
  const stopListening = plugins.onChanged(loadInstalled)
  return () => {
    stopListening()
    setState({ error: '', mistakes: undefined })
  }
}

const loadMarket = () => void plugins.marketList().then((market) => setState({ market }), ignoreFailure)

export function retryMarket(): void {
  setState({ market: undefined })
  loadMarket()
}

/** Answers the plugin that was installed; nothing after a cancel or a failure. */
export async function installFromDisk(kind: 'folder' | 'zip'): Promise<PluginListItem | undefined> {
  const filters = [{ name: t('pluginManager.package'), extensions: ['zip'] }]
  const picking = kind === 'zip' ? config.pickFile(filters, null) : config.pickDirectory(null)
  const path = await picking.catch(ignoreFailure)
  return path ? whileBusy(LOCAL_INSTALL, plugins.installFromPath(path)) : undefined
}

export const installFromMarket = (id: string) => whileBusy(id, plugins.marketInstall(id))
export const retryDependencies = (id: string) => whileBusy(id, plugins.retryDeps(id))
export const switchPlugin = (id: string, active: boolean) => report(plugins.setActive(id, active))

export async function uninstallPlugin(id: string): Promise<void> {
  if (await askToConfirm(t('pluginManager.uninstall'), t('pluginManager.uninstallQuestion'))) {
    await whileBusy(id, plugins.uninstall(id))
    // One that came with the program is offered there now.
    loadMarket()
  }
}

async function whileBusy(id: string, request: Promise<Answer>): Promise<PluginListItem | undefined> {
  setState(({ busy }) => ({ busy: [...busy, id] }))
  const plugin = await report(request)
  setState(({ busy }) => ({ busy: busy.filter((other) => other !== id), mistakes: plugin?.mistakes }))
  return plugin
}

async function report(request: Promise<Answer>): Promise<PluginListItem | undefined> {
  setState({ error: '' })
  const { error, plugin } = await request.catch((reason): Answer => ({ ok: false, error: errorText(reason) }))
  if (error) setState({ error })
  return plugin
}
